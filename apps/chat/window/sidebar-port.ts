// What the window and its sidebar know of each other.

import type { SessionListRow } from '../../../src/common/protocol/payloads/session.ts';

/** The window, as its sidebar sees it. Every value is reactive. */
export interface SidebarHost {
  readonly session: {
    /** Empty until the server has made the window's session. */
    readonly sid: string;
    readonly readonly: boolean;
    readonly busy: boolean;
    readonly model: string;
    readonly sessionChannel: string;
    readonly sessionAppId: string;
    readonly sessionAppTitle: string;
  };
  /** Somebody has said something in the window's session. */
  hasConversation(): boolean;
  /** The kind of the first card in the conversation that waits for an answer. */
  openCard(): SessionListRow['awaiting'];
  /** The window is too narrow to give the sidebar a column, so it lies over the chat. */
  narrow(): boolean;
  /** Binds the window to a session, or with an empty id to a new one. Never rejects. */
  switchSession(sid: string, options?: { readonly?: boolean }): Promise<void>;
  focusInputEnd(): void;
  syncWindowTitle(displayTitle: string): void;
  /** Downloads any session as Markdown, and reports the outcome itself. */
  exportMd(sid: string): Promise<void>;
}

/** The sidebar, as its window sees it. It loads its own preferences and follows the bus by itself. */
export interface SidebarPort {
  /** Reactive. */
  isOpen(): boolean;
  toggleSide(): void;
  /** A stub is the row of a session that the server's list may not show yet. */
  stubOf(sid: string): Partial<SessionListRow> | undefined;
  touchSideStub(sid: string, patch: Partial<SessionListRow>): void;
  dropSideStub(sid: string): void;
  revealActive(): void;
  /** The window's session is known to have at least this many sub-agents. */
  raiseSideSubCountFromChips(count: number): void;
  /** Asks the user, then deletes the session, whether or not it is listed. */
  deleteSessionById(sid: string): Promise<void>;
}
