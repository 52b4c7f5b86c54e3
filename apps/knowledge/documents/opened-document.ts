// Everything that belongs to one opened document hangs on its object, and lives as long as its tab. Whatever waits (for
// the server, a question, an editor) takes the object first and puts the answer into it, on screen or not. It never
// asks afterwards what is on screen by then.
//
// A folder that keeps something for each document, such as a board's session, adds a field by declaration merging.

import { computed, reactive, shallowReactive } from 'vue';
import type { Entry } from '../../../src/common/knowledge/entry.ts';
import {
  OFFICIAL_KEYS,
  officialEqual,
  type OfficialForm,
  resolveOfficial,
} from '../../../src/common/knowledge/official-doc.ts';
import { createQueue } from '../data/queue.ts';
import type { DraftRecord, TextDraft } from '../drafts/draft-record.ts';
import { draftTitleWins } from '../drafts/draft-title.ts';
import { normTags } from '../entries/tags.ts';

/** The properties as they are typed. */
export interface DocumentForm {
  title: string;
  /** Separated by commas. */
  tags: string;
  summary: string;
  official: OfficialForm;
}

export interface Typed extends DocumentForm {
  body: string;
}

/** An editor that keeps what is typed to itself until it saves: that of an Office file, or a board's. */
export interface OwnEditor {
  readonly dirty: boolean;
  /** False when it wasn't saved, which the user has been told. */
  save(): Promise<boolean>;
  /** Drops the edits. */
  discard(): unknown;
}

export interface OpenedDocument {
  readonly kb: string;
  readonly id: string;
  /** `<kb>/<id>`. Editors name the document by it in all that they report. */
  readonly key: string;
  /** As last read. */
  readonly entry: Entry;
  /** The `contentHash` of the body that the user's text goes back to. */
  readonly baseHash: string;
  /** What the user types. Fields that were not touched follow the entry. */
  readonly form: DocumentForm;
  body: string;
  /** The editor holds text that it has not reported yet. */
  typing: boolean;
  /** Set by the editor while it shows the document: reports at once what it still holds. */
  reportTyping: (() => void) | null;
  ownEditor: OwnEditor | null;
  /** There is no entry yet. The first save makes it, under the id that the document has. */
  isNew: boolean;
  /** The entry was deleted meanwhile. What is unsaved can only become a new document. */
  isGone: boolean;
  /** The title that was sent last, while it isn't known to have arrived. */
  sentTitle: string | null;
  /** The unsaved work that is stored for the document, as far as this window knows. */
  draft: DraftRecord | null;
  /** Text or properties are unsaved. `ownEditor` has its own say. */
  readonly dirty: boolean;
  /** What a running save has sent. */
  readonly saving: Typed | null;

  /** A copy of what is typed now. */
  typed(): Typed;
  /** Runs reads and writes of the entry one after another, so that no old answer covers a newer one. */
  exchange<Answer>(work: () => Promise<Answer>): Promise<Answer>;
  /** Takes in the entry as it was read. */
  take(entry: Entry): void;
  /** Goes back to the entry as it was last read. */
  revert(): void;
  /**
   * Sends what is typed, if it is unsaved, and takes in the entry as it was stored. What is typed meanwhile stays. True
   * when nothing is unsaved afterwards.
   */
  save(exchange: SaveExchange): Promise<boolean>;
}

export interface SaveExchange {
  /** Reads the entry as it is now. */
  read(): Promise<Entry | undefined>;
  /** Asked when somebody else has changed the text since the user's editing began. */
  mayOverwrite(): Promise<boolean>;
  write(typed: Typed): Promise<Entry>;
}

/** The base of a text that is older than its entry. */
const NO_TEXT = 'none';
const hashOf = ({ contentHash }: Entry) => contentHash || NO_TEXT;

export const documentKey = (kb: string, id: string) => `${kb}/${id}`;

/** How an entry looks in its form and its editor. */
export function typedOf({ title, tags, summary, official, body }: Partial<Entry>): Typed {
  return {
    title: title ?? '',
    tags: (tags ?? []).join(', '),
    summary: summary ?? '',
    official: resolveOfficial(official),
    body: body ?? '',
  };
}

/** An editor adds a line break to an empty text. */
const sameBody = (a: string, b: string) => a === b || a + b === '\n';

const sameTags = (a: string, b: string) => a === b || normTags(a).join('\0') === normTags(b).join('\0');

function sameTyped(a: Typed, b: Typed): boolean {
  return (
    a.title.trim() === b.title.trim() &&
    a.summary === b.summary &&
    sameTags(a.tags, b.tags) &&
    sameBody(a.body, b.body) &&
    officialEqual(a.official, b.official)
  );
}

export function createOpenedDocument(
  kb: string,
  first: Entry,
  draft: TextDraft | null = null,
  { isNew = false } = {},
): OpenedDocument {
  const exchange = createQueue();
  const { body, ...form } = typedOf(first);
  const state = shallowReactive({ entry: first, baseHash: hashOf(first), saving: null as Typed | null });
  const dirty = computed(() => document.typing || !sameTyped(document.typed(), typedOf(state.entry)));

  /** Fields that still hold what `before` has follow the entry; the others are the user's. */
  function follow(entry: Entry, before: Typed): void {
    const after = typedOf(entry);
    const { form } = document;
    for (const field of ['title', 'tags', 'summary'] as const) {
      if (form[field] === before[field]) form[field] = after[field];
    }
    for (const key of OFFICIAL_KEYS) {
      if (form.official[key] === before.official[key]) form.official[key] = after.official[key];
    }
    if (!document.typing && document.body === before.body) document.body = after.body;
    state.entry = entry;
  }

  const document: OpenedDocument = shallowReactive({
    kb,
    id: first.id,
    key: documentKey(kb, first.id),
    form: reactive(form),
    body,
    typing: false,
    reportTyping: null,
    ownEditor: null,
    isNew,
    isGone: false,
    sentTitle: null,
    draft,
    get entry() {
      return state.entry;
    },
    get baseHash() {
      return state.baseHash;
    },
    get dirty() {
      return dirty.value;
    },
    get saving() {
      return state.saving;
    },

    typed: () => ({ ...document.form, official: { ...document.form.official }, body: document.body }),

    exchange,

    take(entry) {
      const before = typedOf(state.entry);
      if (entry.title === document.sentTitle) {
        before.title = entry.title;
        document.sentTitle = null;
      } else if (entry.title !== before.title) {
        // Renamed elsewhere, which is newer than a title typed here.
        document.form.title = before.title;
      }
      follow(entry, before);
      if (!document.typing && document.body === entry.body) state.baseHash = hashOf(entry);
    },

    revert() {
      document.reportTyping?.();
      const { body: stored, ...properties } = typedOf(state.entry);
      Object.assign(document.form, properties);
      document.body = stored;
      document.typing = false;
      state.baseHash = hashOf(state.entry);
    },

    save: ({ read, mayOverwrite, write }) =>
      exchange(async () => {
        document.reportTyping?.();
        if (!document.dirty) return true;
        state.saving = document.typed();
        try {
          // The answer to an earlier try may have been lost.
          const isOurs = document.isNew && document.sentTitle !== null;
          const current = await read();
          if (current) {
            // What others have written is not the stored form of what was typed here.
            state.saving = null;
            document.take(current);
            document.isNew = false;
            if (isOurs) state.baseHash = hashOf(current);
          }
          const isOverwriting =
            state.entry.contentHash !== '' &&
            !sameBody(document.body, state.entry.body) &&
            state.baseHash !== state.entry.contentHash;
          if (isOverwriting && !(await mayOverwrite())) return false;
          const sent = document.typed();
          state.saving = sent;
          document.sentTitle = sent.title;
          const entry = await write(sent);
          follow(entry, sent);
          document.sentTitle = null;
          state.baseHash = hashOf(entry);
          document.isNew = false;
          return !document.dirty;
        } finally {
          state.saving = null;
        }
      }),
  });

  if (draft) restore(draft);
  return document;

  function restore(stored: TextDraft): void {
    const { form } = document;
    const { title, tags = form.tags, summary = form.summary, official, body: text, baseHash } = stored;
    if (draftTitleWins(stored, first)) form.title = title;
    Object.assign(form, { tags, summary });
    Object.assign(form.official, official);
    document.body = text;
    state.baseHash = baseHash || hashOf(first);
  }
}
