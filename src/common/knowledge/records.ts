// What a base's store, indexes and statistics answer with.
import type { Entry, EntryMeta, Modality } from './entry.ts';

export interface EntryRef {
  id: string;
  title: string;
}

export interface ListedEntry extends EntryMeta {
  childCount: number;
}

export interface EntryPage {
  items: ListedEntry[];
  total: number;
  offset: number;
  limit: number;
}

export interface FullTreeNode extends ListedEntry {
  descendants: number;
  /** Empty below the depth that was asked for. */
  children: FullTreeNode[];
}

/** The lighter node of a level that is listed a page at a time. */
export interface PageNode extends EntryRef {
  parentId: string;
  modality: Modality;
  format: string;
  icon: string;
  pinned: boolean;
  source: string;
  childCount: number;
  children: never[];
}

export type TreeNode = FullTreeNode | PageNode;

/** The entry at which a listing starts. The base's root has only the four texts, all empty. */
export interface TreeRoot extends Partial<EntryMeta> {
  id: string;
  title: string;
  parentId: string;
  path: string;
  /** The size of the whole level, also when `children` is one page of it. */
  childCount: number;
  children: TreeNode[];
}

export interface TagInfo {
  /** The whole path, such as `project/alpha`. */
  name: string;
  icon: string;
  color: string;
  description: string;
  aliases: string[];
  createdAt: string;
}

export interface TagRecord extends TagInfo {
  /** The live entries that carry this very tag. */
  count: number;
}

export interface RevisionInfo {
  /** The revision's key. */
  ts: string;
  size: number;
  mtime: string;
  label?: string;
}

export interface Revision {
  meta: Omit<EntryMeta, 'path'>;
  body: string;
  /** Front matter and body, as a Markdown file. */
  text: string;
  ts: string;
  label?: string;
}

export interface TrashItem extends EntryRef {
  key: string;
  path: string;
  trashedAt: string;
  size: number;
}

export interface AssetFile {
  name: string;
  size: number;
  /** The absolute path of the blob. */
  path: string;
  blob: string;
}

export interface StoreStats {
  entries: number;
  byModality: Record<string, number>;
  /** By `YYYY-MM`. */
  byMonth: Record<string, number>;
  byUpdatedMonth: Record<string, number>;
  tags: { name: string; count: number }[];
  trash: number;
  pinned: number;
  tagged: number;
  withSummary: number;
  withLinks: number;
  withAttachments: number;
  untagged: number;
  isolated: number;
  attachmentCount: number;
  linkCount: number;
  recent7: number;
  recent30: number;
  stale90: number;
}

/** An entry as one asks for it by itself. */
export interface EntryDetail extends Entry {
  assets: AssetFile[];
  /** The number of its revisions. */
  history: number;
}

/** An edge of the related-documents graph; its source is whatever it is listed under. */
export interface RelatedEdge {
  /** An entry id, or `<kb>/<id>` for an entry of another base. */
  to: string;
  rel: string;
  origin: string;
  /** The signal that found it. */
  via: string;
  score: number;
  note: string;
  ts: string;
}

/** An edge on its way in: what is left out takes its default, and one without a target is skipped. */
export type EdgeInput = Partial<RelatedEdge>;

/** One chunk that a retriever found. */
export interface Hit {
  id: string;
  chunkIdx: number;
  /** Higher is better, on the retriever's own scale. */
  score: number;
  heading: string;
  /** Position and length in the body, in UTF-16 units. The length is 0 for an entry without text. */
  offset: number;
  length: number;
}

export interface SimilarEntry {
  id: string;
  score: number;
}

export interface TermCount {
  term: string;
  count: number;
}

export interface PinyinCandidate {
  text: string;
  quality: number;
  /** The chunks that hold it. */
  df: number;
}

export interface PinyinExpansion {
  /** No rewrite could be had this time; search without one. */
  pending: boolean;
  tokens: { token: string; candidates: PinyinCandidate[] }[];
}

export interface ActivityTotals {
  views: number;
  visitors: number;
  edits: number;
  searchHits: number;
  clicks: number;
  cites: number;
}

export interface Activity {
  totals: ActivityTotals;
  /** By UTC date. */
  byDay: Record<string, ActivityTotals>;
  top: (ActivityTotals & { id: string })[];
}

export interface QueryStats {
  hot: { query: string; count: number }[];
  query: {
    total: number;
    zeroHits: number;
    avgHits: number;
    byDay: Record<string, number>;
    recent: { query: string; hits: number; ts: string }[];
  };
}
