// What a host gives the composer, and what it hears back.

import type { ComposeFile } from '../../../src/common/compose-refs.ts';
import type { MentionCandidate, MentionItem } from '../../../src/common/mention.ts';
import type { MountSource } from '../../services/mounts/walk.ts';
import type { EntryRanking, RankedCandidate } from '../mentions/ranking.ts';

export interface ComposeDoc {
  /** Every chip stands in it as a reference marker. */
  text: string;
  /** Of the mention chips only; files and pins are in `text` alone. */
  mentions: MentionItem[];
}

export type ComposeDocInput = string | { text?: string; mentions?: readonly MentionCandidate[] } | null | undefined;

/** Something the host has pinned to the message: a quote, a picked element, a document, a folder or an app. */
export interface ComposerPin {
  kind: string;
  id: string;
  label?: string;
  title?: string;
  icon?: string;
}

export interface SubmittedMessage extends ComposeDoc {
  wire: string;
  /** `wire`, after the listings of the mounted folders. */
  modelText: string;
  files: ComposeFile[];
}

export type MentionSearch = (
  query: string,
  kinds: readonly string[],
) => readonly RankedCandidate[] | Promise<readonly RankedCandidate[]>;

export interface ComposerProps {
  modelValue?: string;
  placeholder?: string;
  /** A turn runs: the send button becomes a stop button. Enter still submits. */
  busy?: boolean;
  disabled?: boolean;
  /** When given, it alone decides; otherwise anything but an empty editor can be sent. */
  canSubmit?: boolean | null;
  /** The kinds of mention, in the order of the menu's groups. */
  kinds?: readonly string[];
  search?: MentionSearch | null;
  rankKind?: EntryRanking | null;
  /** Something is being dragged over the host. */
  drop?: boolean;
  /** Takes files and folders: by its button, by a drop and by a paste. */
  attach?: boolean;
  files?: readonly ComposeFile[];
  chips?: readonly ComposerPin[];
  uploading?: boolean;
  upload?: ((files: File[]) => unknown) | null;
  /** Mounted folders are attached to this session. */
  sessionId?: string;
  onDir?: ((mountName: string) => unknown) | null;
  onPreview?: ((file: ComposeFile) => unknown) | null;
  /** Not read; declared so that it does not land on the root element. */
  fileUrl?: ((path: string) => string) | null;
  services?: { searchMentions?: MentionSearch };
}

export interface ComposerEvents {
  'update:modelValue': [text: string];
  'update:files': [files: ComposeFile[]];
  'update:chips': [chips: ComposerPin[]];
  'pin-enter': [pin: { kind: string; id: string }];
  'pin-leave': [];
  'pin-open': [entry: { kind: 'entry'; id: string; label: string }];
  /** The composer does not clear itself. */
  submit: [message: SubmittedMessage];
  stop: [];
  /** Files were pasted, and the composer has no way to upload them. */
  'paste-files': [files: File[]];
  change: [doc: ComposeDoc];
  /** A drop ended in the composer, and will not reach the host's own handlers. */
  'drop-handled': [];
}

/** What a template reference to the composer offers. */
export interface ComposerHandle {
  focus(): void;
  clear(): void;
  closeMenu(): void;
  getDocument(): ComposeDoc;
  setDocument(doc: ComposeDocInput): void;
  insertMention(candidate: MentionCandidate): void;
  /** True when the drop held local files or folders. */
  ingestDrop(transfer: DataTransfer | null): Promise<boolean>;
  mountSource(source: MountSource): Promise<void>;
  pickFile(): void;
  pickFolder(): void;
  /** The editable element, which dictation writes into. */
  el(): HTMLElement | null;
}
