import { type DialogOptions, openDialog } from './dialog'

/**
 * Asks in a dialog, and answers whether anything was sent. Then the list is to be read again, also when the person has
 * cancelled since: it may be stored although its answer got lost.
 */
export async function hasSent(dialog: DialogOptions & Required<Pick<DialogOptions, 'save'>>): Promise<boolean> {
  let sent = false
  await openDialog({
    ...dialog,
    save(entered) {
      sent = true
      return dialog.save(entered)
    },
  })
  return sent
}
