// The shell loads this module from the package to file sessions the same way as the sidebar does.

export {
  genFolderId,
  isMivoSystemFolderId,
  MIVOS_FOLDER_ID,
  normalizeChatFolders,
  orderedChatFolders,
} from '../../../web/core/chat-folders.ts';
