/*
 * Puts an uploaded file into a files field of one entry. The right to create files, the entry and
 * the field are checked first, then the body is received, and only then does a write add the file
 * to the entry. The stored file is the answer.
 */
import { addFilesToEntry } from '#shared/entries/files'
import { getElement } from '../../elements/elements'
import { receiveFile } from '../../files/receive'
import { findUploadRules } from '../../forms/public-forms'
import { getId } from '../../lists/records'
import { listTarget, requireRight } from '../../rights/rights'
import { defineHttp } from '../../routes'
import { changeEntries } from '../step'
import { getVisibleList } from '../visible-list'
import { requireFilesField } from './files-of-entries'

export default defineHttp({
  'POST lists/:listAllId/entries/:entryAllId/elements/:elementAllId/files': async call => {
    const { database, caller, path, write } = call
    const listId = getId(database, 'lists', path.listAllId)
    requireRight(call, listTarget(listId), 'createListFiles')
    const element = getElement(database, listId, path.elementAllId)
    const uuid = String(path.entryAllId)
    const elementUuid = element.uuid
    // Before the file is read: whoever may not put it there shall not send it for nothing.
    const check = () => {
      const sight = getVisibleList(call, listId)
      sight.getEntry(uuid)
      requireFilesField(sight, elementUuid)
    }
    check()
    const file = await receiveFile(call, { listId, rules: findUploadRules(call, listId, element) })
    await write(
      ({ now }) => {
        // Receiving the file was awaited, so the entry or the field may have gone since the first
        // check. A throw here keeps the file out of the entry.
        check()
        return changeEntries(
          { database, caller, now },
          step => void addFilesToEntry(step, { listId, uuid, elementUuid, files: [file] }),
        )
      },
      { onRepeat() {} },
    )
    // Comes from the receiving and not from the write, so a repeated request, for which `onRepeat`
    // gives nothing, is answered with a file too.
    return Response.json(file)
  },
})
