import { component, getEntryDisplayString, type Observable, text } from '#client/core'
import { Button, Icon, iconOf } from '#client/ui'
import { enrichmentTypes } from '#shared/constants/data-model/activities'
import type { PendingEnrichment } from './composer-state'
import { LocalPicture } from './local-picture'

interface PendingAttachmentProps {
  enrichment$: Observable<PendingEnrichment>
  onRemove: () => void
}

/** Something that goes with the next message: what it is, and the way to leave it out. */
export const PendingAttachment = component<PendingAttachmentProps>(
  'tavrikPendingAttachment',
  ({ enrichment$, onRemove }, scope) => {
    const files = scope.service('TavrikFileService')
    const formats = scope.service('FormatService')

    function describe({ type, fileBlob, listEntry, data }: PendingEnrichment) {
      if (type === enrichmentTypes.LIST_ENTRY)
        return { title: listEntry ? getEntryDisplayString(listEntry) : '', icon: 'circle-check' as const }
      if (type === enrichmentTypes.FILE && fileBlob) {
        const file = { mimetype: fileBlob.type, fileName: fileBlob.name }
        const kilobytes = Math.max(Math.round(fileBlob.size / 1000), 1)
        const details =
          kilobytes < 1000
            ? formats.formatBytes(kilobytes, 'kilobyte')
            : formats.formatBytes(Math.round(kilobytes / 100) / 10, 'megabyte')
        return { title: fileBlob.name, details, icon: iconOf(files.getIconForFile(file as never)) }
      }
      const { title } = (data?.metadata ?? {}) as { title?: string }
      if (type === enrichmentTypes.DOCUMENT_COMMENT) return { title: String(data?.text ?? ''), icon: 'quote' as const }
      return { title: title || data?.url || '', details: title && data?.url, icon: 'link' as const }
    }

    return () => {
      const enrichment = enrichment$.getValue()
      const { title, details, icon } = describe(enrichment)
      const isPicture = enrichment.fileBlob?.type.startsWith('image/')
      return (
        <div class="ui-attachment tavrik-composer__attachment">
          {isPicture && enrichment.fileBlob ? (
            <LocalPicture blob={enrichment.fileBlob} />
          ) : (
            icon && <Icon name={icon} />
          )}
          <span class="ui-attachment__main">
            <span class="ui-attachment__title ui-truncate" dir="auto">
              {title}
            </span>
            {details && <span class="ui-muted ui-truncate">{details}</span>}
          </span>
          <Button kind="quiet" size="s" icon="x" label={text('COMPOSER.REMOVE', { name: title })} onPress={onRemove} />
        </div>
      )
    }
  },
)
