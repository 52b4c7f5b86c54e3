/** Words that several apps show. */
export default {
  refresh: 'Refresh',
  mnNewFolder: 'New Folder',
  mnRefresh: 'Refresh',
  mnGoUp: 'Enclosing Folder',
  sessionsCount: 'Chats: {n}',
  messagesCount: 'Messages: {n}',
  noSessions: 'No chats yet',
  sessionBusy: 'Working',
  sessionBusyTip: 'The agent is working in this chat.',
  sessionOpen: 'Open',
  sessionOpenTip: 'This chat is open here.',
  sessionLocked: 'In use elsewhere',
} as const;
