// What the chat pane and the app in its window tell each other through the window's record.

import type { ComposeFile } from '../../../src/common/compose-refs.ts';
import type { MentionCandidate } from '../../../src/common/mention.ts';
import type { Cite, CiteMeta } from '../../chat/bubbles/citations.ts';
import type { ComposeDocInput, MentionSearch, SubmittedMessage } from '../../chat/composer/contract.ts';
import type { EntryRanking } from '../../chat/mentions/ranking.ts';
import type { AssistantItem, ChatItem } from '../../chat/turn/items.ts';
import type { ChatSession } from '../../chat/turn/session.ts';
import type { ChatContextInput, WindowRecord } from '../../core/records/window.ts';

/** Something that an app has attached to the next message. A missing kind is a quote. */
export type ChatContextItem = Omit<ChatContextInput, 'kind'> & { kind?: ChatContextInput['kind'] | 'folder' };

/** The entry, folder or base that a question to the knowledge app is limited to. */
export interface AskScope {
  kind: string;
  id?: string;
  title?: string;
  label?: string;
  path?: string;
}

/** A message that has not been sent yet. */
export interface ComposeRecord {
  draft: string;
  mentions: MentionCandidate[];
  pending: ComposeFile[];
  scope: AskScope | null;
}

/** An app's own action on an answer, such as taking it into the open document. */
interface AnswerImport {
  label?: string;
  can?(item: AssistantItem): unknown;
  /** False when the user thought better of it. */
  run?(item: AssistantItem, context: { items: ChatItem[]; citeText(cite: Cite, items?: ChatItem[]): string }): unknown;
}

/**
 * Whether the app composes and asks in its own way. It then also takes what is dragged into the pane, opens the pane
 * itself, and has the pane's model in its title bar.
 */
export function asksItself({ kbSendAsk }: WindowRecord): boolean {
  return !!kbSendAsk;
}

interface PaneFields {
  /** At most eight, the newest last. */
  chatContext?: ChatContextItem[];
  /** The app's document covers the pane. */
  docCover?: boolean;
  pickChatImport?: AnswerImport | null;
  /** The history is showing, and how often it has been asked for. An app may reset both. */
  pickHistOpen?: boolean;
  pickHistWant?: number;
}

/** A message on its way to an app that asks in its own way. */
export type KnowledgeMessage = SubmittedMessage & {
  chat: ChatSession;
  model?: string | undefined;
  /** Names the elements that the user has pointed at. */
  lead?: string;
};

/** The knowledge app composes and asks in its own way, and shares that with the pane. */
interface KnowledgeHooks {
  kbCompose?: ComposeRecord;
  /** The app's own session, which closing a tab never disposes. */
  kbSession?: ChatSession | null;
  kbSendAsk?(message: KnowledgeMessage): unknown;
  /** True when the drag was one of the knowledge tree's. */
  kbTakeTreeDrag?(plainText: string): boolean;
  kbAttachDrop?(transfer: DataTransfer): unknown;
  kbFocusAsk?(): unknown;
  /** Starts the app's session afresh. */
  kbNewAsk?(): unknown;
  kbMentionKinds?: string[];
  kbMentionSearch?: MentionSearch;
  kbMentionRank?: EntryRanking;
  kbMentionLabel?(mention: MentionCandidate): string;
  kbOpenMention?(mention: MentionCandidate): unknown;
  /** What the composer shows while it is empty. */
  kbPlaceholder?: string;
  /** Questions to begin with, each of which can be closed. */
  kbSuggestions?: { texts: readonly string[]; hide(text: string): unknown };
  /** Names the citations of an answer before its sources have arrived. */
  kbCiteMeta?: readonly CiteMeta[];
  /** What the app shows, such as "browse" or "stats". */
  kbView?: string;
  /** The list of all documents shows because the user asked for it. */
  kbRootList?: boolean;
  /** Saves the open document. */
  kbSaveOpenDoc?(): unknown;

  // Put here by the pane, while its composer exists.
  kbSetComposer?(doc: ComposeDocInput): void;
  kbResetComposer?(): void;
  kbFocusComposer?(): void;
}

declare module '../../core/records/window.ts' {
  interface WindowRecord extends PaneFields, KnowledgeHooks {}
}
