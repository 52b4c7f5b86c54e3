/**
 * English texts for notification filters, file pickers, permission prompts, uploads and saving to
 * a knowledge base. Values are put in exactly where the braces stand. In the two app permission
 * texts `{app}` touches the word before it, so the value has to bring its own leading space: “
 * “Notes”” gives “The app “Notes” wants…”, and an empty value still reads as “The app wants…”. A
 * value that is not passed at all leaves the braces visible.
 */
export default {
  notifFilterAll: 'All',
  notifCatSystem: 'System',
  notifCatTask: 'Tasks',
  notifCatPlugin: 'Plugins',
  notifCatApp: 'Apps',

  pickOpenTitle: 'Open',
  pickSaveTitle: 'Save As',
  pickDirTitle: 'Choose a Folder',
  pickOverwriteTitle: 'Replace the File?',
  pickOverwriteMessage: '“{name}” already exists here. Replacing it overwrites its contents.',

  appPermTitle: 'Permission Request',
  appCallDenied: 'Nothing was done, because you did not allow it.',
  appPermConfirm: 'The app{app} wants to do something that needs your approval:',
  appPermAllowlist: 'The app{app} wants to use the tool {name}, which apps may not use without asking.',
  permTitle: 'Allow Full Access?',
  permEnableConfirm:
    'In this chat the agent will run commands and change files without asking you first. Allow it only for work you trust. Full access ends when you leave the chat.',

  uploadFailed: 'The upload failed',
  uploadCancelled: 'The upload was cancelled',
  uploadTooLarge: 'The file is larger than the upload limit of {mb} MB',
  uploadDeduped: '“{name}” is already in the workspace, so there was nothing to upload',
  uploadPartInvalid: 'An upload part needs a file, a destination and a whole, non-negative offset',

  pictureFromOutside: 'Load the picture from {host}',

  saveToKb: 'Save to Knowledge',
  saveToKbTitle: 'Saved from a chat',
  saveToKbNone: 'There is no knowledge base to save to. Create one in Knowledge first.',
  saveToKbDone: 'Saved to Knowledge',
  saveToKbFail: 'Couldn’t save to Knowledge',
  deprecatedDocxPreview: 'os.patchDocxPreview is deprecated; show documents with <ostrel-file-preview>',
} as const;
