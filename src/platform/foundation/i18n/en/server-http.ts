/**
 * Words the refusals of file operations, along with a few texts for knowledge bases and apps. The
 * file texts separate causes that call for different reactions: a name already taken, a file
 * changed since it was read, a protected item, or a folder being moved into itself. {mb} is
 * printed before "MB", so the caller has to pass megabytes rather than bytes. The title suffixes
 * start with a space because they are meant to be attached directly: "Notes" with the local suffix
 * becomes "Notes (local)". Trimming that space would run the words together.
 */
export default {
  'web.filePathInvalid': 'This path cannot be used.',
  'web.fileOutsideWorkspace': 'This path is outside the workspace, or it is protected.',
  'web.fileSymlinkDenied': 'This link leads to {target}, which may not be read.',
  'web.fileIsDirectory': 'A folder of that name is in the way.',
  'web.fileRootProtected': 'The workspace and the data folder themselves cannot be moved, copied, replaced or deleted.',
  'web.fileHoldsProtected':
    'This folder holds protected files, such as keys, so it cannot be moved, replaced or deleted from here.',
  'web.fileSubtree': 'An item cannot be put inside itself, or replace a folder that holds it.',
  'web.fileExists': 'An item of that name already exists.',
  'web.fileChanged': 'The file has changed since it was read.',
  'web.fileTooLarge': 'The upload is larger than the limit of {mb} MB.',
  'web.pictureTooMuch': 'This picture repeats its parts so often that drawing it would freeze the desktop.',
  'web.fileOpenRemote': 'The server runs on another computer, so the file cannot be opened there. Download it instead.',
  'web.fileOpenFailed': 'The system could not open this file.',
  'web.fileRevealFailed': 'The system could not show this file in its file manager.',
  'knowledge.kbReadonly': 'The knowledge base "{kb}" is read-only.',
  'web.diskFullBody': 'Could not save {path}. Check the free space and the permissions of the folder.',

  'app.titleSuffixLocal': ' (local)',
  'app.titleSuffixMivo': ' (Mivo)',
  'web.toolNotAllowed': 'Apps are not allowed to use the tool "{name}".',
  'web.appPermShellOnly': 'An app cannot answer a permission prompt; only you can.',
} as const;
