import { type MentionCandidate, type MentionItem, normalizeMention } from './mention.ts';
import {
  FILE_MARKER_KINDS,
  fileNameOf,
  formatRefMarker,
  type MarkedTextPart,
  MENTION_MARKER_KINDS,
  parseRefMarkers,
  type Ref,
} from './ref-markers.ts';

/** A file or mounted folder attached to a message being composed. */
export interface ComposeFile {
  path: string;
  name?: string;
  size?: number;
  kind?: 'upload' | 'ask';
  isImage?: boolean;
  imgErr?: boolean;
  dir?: boolean;
  /** The name of a mounted folder. */
  mount?: string;
}

export interface AppRef {
  key: string;
  title?: string;
  dir?: string;
}

export interface QuotePick {
  id?: string;
  label?: string;
  text?: string;
}

/** Apps hand these in from plain JavaScript, so a list may have holes. */
type Bucket<T> = readonly (T | null | undefined)[];

export interface ComposeInput<Mention extends MentionCandidate = MentionCandidate> {
  text?: string;
  files?: Bucket<ComposeFile>;
  apps?: Bucket<AppRef>;
  mentions?: Bucket<Mention>;
}

export interface ComposeBuckets<Mention = MentionItem> {
  files: ComposeFile[];
  apps: AppRef[];
  mentions: Mention[];
}

/** Sorts references into files, apps and mentions; quotes and other pins belong to none of them. */
export function bucketsFromRefs(refs: readonly Ref[]): ComposeBuckets {
  const buckets: ComposeBuckets = { files: [], apps: [], mentions: [] };
  for (const { kind, id, label } of refs) {
    if (FILE_MARKER_KINDS.has(kind)) {
      buckets.files.push({
        path: id,
        name: label || id,
        size: 0,
        kind: kind === 'ask' ? 'ask' : 'upload',
        isImage: kind === 'image',
        imgErr: false,
        dir: kind === 'dir',
      });
    } else if (kind === 'app') {
      const { key, dir } = splitAppId(id);
      if (key) buckets.apps.push({ key, title: label || key, dir });
    } else if (MENTION_MARKER_KINDS.has(kind)) {
      const mention = normalizeMention({ kind, id, label, path: kind === 'file' ? id : '' });
      if (mention) buckets.mentions.push(mention);
    }
  }
  return buckets;
}

export function fileToRef(file: ComposeFile): Ref {
  const kind = file.kind === 'ask' ? 'ask' : file.dir ? 'dir' : file.isImage ? 'image' : 'upload';
  return { kind, id: file.path, label: file.name || fileNameOf(file.path) };
}

export function appToRef({ key, title, dir }: AppRef): Ref {
  return { kind: 'app', id: `${key}\t${dir || '-'}`, label: title || key };
}

/** Takes the markers out of the text and merges what they name into the given buckets, which come first. */
export function collectComposeRefs<Mention extends MentionCandidate = MentionItem>({
  text = '',
  files = [],
  apps = [],
  mentions = [],
}: ComposeInput<Mention> = {}): ComposeBuckets<Mention | MentionItem> & { text: string } {
  const { parts, refs } = parseRefMarkers(text);
  const marked = bucketsFromRefs(refs);
  return {
    text: withoutMarkers(parts).trim(),
    files: distinct([...files, ...marked.files], (f) => f.path && `${f.dir ? 'dir' : (f.kind ?? '')}:${f.path}`),
    apps: distinct([...apps, ...marked.apps], (app) => app.key),
    mentions: distinct([...mentions, ...marked.mentions], ({ kind, id }) => kind && id && `${kind}:${id}`),
  };
}

/** The text of a user bubble: references that the sentence does not hold yet are lifted to its head, quotes first. */
export function composeDisplayText({
  text = '',
  picks = [],
  files = [],
  apps = [],
  mentions = [],
}: ComposeInput & { picks?: Bucket<QuotePick> } = {}): string {
  const wanted = [
    ...picks.map((pick) => pick && refOfPick(pick)),
    ...files.map((file) => (file?.path ? fileToRef(file) : null)),
    ...apps.map((app) => (app?.key ? appToRef(app) : null)),
    ...mentions.map(normalizeMention).filter((mention) => mention && MENTION_MARKER_KINDS.has(mention.kind)),
  ];
  const inline = new Set(parseRefMarkers(text).refs.map(identityOf));
  const head = distinct(wanted, identityOf).filter((ref) => !inline.has(identityOf(ref)));
  return `${head.map(formatRefMarker).join('')} ${text.trim()}`.trim();
}

function refOfPick({ id, label, text }: QuotePick): Ref | null {
  const shown = (label || text || '').trim();
  return shown ? { kind: 'quote', id: id || label || text || '', label: shown } : null;
}

/** Two references with one identity would show as the same chip. */
function identityOf({ kind, id, label }: Ref): string {
  if (FILE_MARKER_KINDS.has(kind)) return `upload:${id}`;
  if (kind === 'app') return `app:${splitAppId(id).key}`;
  if (kind === 'quote') return `quote:${label}`;
  return `${kind === 'doc' ? 'entry' : kind}:${id}`;
}

function splitAppId(id: string): { key: string; dir: string } {
  const [key = '', ...rest] = id.split('\t');
  const dir = rest.join('\t');
  return { key, dir: dir === '-' ? '' : dir };
}

/** Blanks are collapsed only around a removed marker: everywhere else they may be the indentation of pasted code. */
function withoutMarkers(parts: MarkedTextPart[]): string {
  let text = '';
  let gap = '';
  let atSeam = false;
  const closeGap = () => (atSeam && gap.length > 1 ? ' ' : gap);
  for (const part of parts) {
    if (part.type === 'ref') {
      atSeam = true;
      continue;
    }
    const start = part.text.search(/[^ \t]/);
    gap += start < 0 ? part.text : part.text.slice(0, start);
    if (start < 0) continue;

    let end = part.text.length;
    while (part.text[end - 1] === ' ' || part.text[end - 1] === '\t') end--;
    text += closeGap() + part.text.slice(start, end);
    gap = part.text.slice(end);
    atSeam = false;
  }
  return text;
}

function distinct<T>(items: Bucket<T>, keyOf: (item: T) => string | undefined): T[] {
  const byKey = new Map<string, T>();
  for (const item of items) {
    const key = item && keyOf(item);
    if (key && !byKey.has(key)) byKey.set(key, item);
  }
  return [...byKey.values()];
}
