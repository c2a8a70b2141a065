/** `TavrikWordService`: reads documents of word processors. */
import { askOfficeWorker } from './ask-worker'

export const TavrikWordService = {
  /** The HTML of somebody else: it enters the page through `<Html>` only. */
  convertToHtml: async ({ arrayBuffer }: { arrayBuffer: ArrayBuffer }): Promise<{ value: string }> => ({
    value: (await askOfficeWorker({ kind: 'document', content: arrayBuffer })) as string,
  }),
}
