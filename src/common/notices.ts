/** The open-source notices, served at `notices/<id>`: our libraries', the desktop runtime's and its browser engine's. */
export const NOTICE_IDS = ['third-party', 'electron', 'chromium'] as const;

export type NoticeId = (typeof NOTICE_IDS)[number];
