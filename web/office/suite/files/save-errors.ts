/**
 * Maps the error code of a refused save to the question that the user is asked. The actions run
 * parallel to the buttons, so the index of the pressed button picks the action: under changed, 0
 * gives replace, 1 gives saveas, and 2, Cancel, lies past the end and gives undefined. A button
 * that is added or moved therefore needs the same change in actions, and Cancel has to stay last.
 * {0} is filled with the file's name and {1} with the app's.
 */
type Action = 'replace' | 'saveas' | 'retry' | 'allow';

/** What the user is asked when a desktop program refuses a save. The last button, "Cancel", has no action. */
export const SAVE_ERRORS: Record<string, { message: string; buttons: string[]; actions: Action[] }> = {
  changed: {
    message:
      '“{0}” was changed by another program after you opened it. Replace it with this version, or save this version under another name?',
    buttons: ['&Replace It', '&Save As...', 'Cancel'],
    actions: ['replace', 'saveas'],
  },
  missing: {
    message: '“{0}” is no longer where it was: it was moved, renamed or deleted.',
    buttons: ['&Save As...', 'Cancel'],
    actions: ['saveas'],
  },
  denied: {
    message:
      "{1} can't save “{0}”: it is read-only, or you don't have permission to change it. Your file hasn't changed.",
    buttons: ['&Save As...', 'Cancel'],
    actions: ['saveas'],
  },
  sandboxed: {
    message:
      "{1} doesn't have permission to save “{0}” in its folder. Allow {1} into the folder, or save this version under another name? Your file hasn't changed.",
    buttons: ['&Allow Access...', '&Save As...', 'Cancel'],
    actions: ['allow', 'saveas'],
  },
  busy: {
    message: "“{0}” is open in another program, which is keeping it from being changed. Your file hasn't changed.",
    buttons: ['&Try Again', '&Save As...', 'Cancel'],
    actions: ['retry', 'saveas'],
  },
  full: {
    message: "There isn't enough space on the disk to save “{0}”. Your file hasn't changed.",
    buttons: ['&Save As...', 'Cancel'],
    actions: ['saveas'],
  },
};
