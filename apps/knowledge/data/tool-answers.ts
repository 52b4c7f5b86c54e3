import type { KbSummary, ListedKb, OcrReport } from '../../../src/common/knowledge/base.ts';
import type { Entry, EntryLink, EntryMeta } from '../../../src/common/knowledge/entry.ts';
import type { RelatedGraph } from '../../../src/common/knowledge/graph.ts';
import type {
  EntryDetail,
  EntryPage,
  EntryRef,
  Revision,
  RevisionInfo,
  TagInfo,
  TagRecord,
  TrashItem,
  TreeNode,
  TreeRoot,
} from '../../../src/common/knowledge/records.ts';
import type { SearchResult } from '../../../src/common/knowledge/search.ts';
import type { KbStats } from '../../../src/common/knowledge/statistics.ts';

/** A passage of a body, as indexes and citations count them. */
export interface Passage {
  offset: number;
  length: number;
  heading: string;
}

/** What has changed since a revision, in lines. */
export interface RevisionDiff {
  added: number;
  removed: number;
  text: string;
}

interface InBase {
  kb: string;
}

/** What has become of the sources of an import. */
export interface IngestAnswer extends InBase {
  summary: Record<'created' | 'updated' | 'skipped' | 'failed' | 'queued', number>;
  results: {
    status: 'created' | 'updated' | 'skipped' | 'failed';
    /** The file's name, or the address. */
    source: string;
    id?: string;
    error?: string;
  }[];
}

/** What a sync has done with one of the base's sources. */
export interface SyncReport extends Record<'created' | 'updated' | 'skipped' | 'removed' | 'failed', number> {
  connector: string;
  errors: string[];
}

/** What a model proposes for an entry. */
export interface EnrichProposal {
  id: string;
  title: string;
  newTitle?: string;
  tags?: string[];
  summary?: string;
  links?: EntryLink[];
  error?: string;
}

/** What the knowledge tool answers an app with, by the call's action and target. */
export interface ToolAnswers {
  'list kb': { kbs: ListedKb[] };
  'create kb': { created: boolean; kb: KbSummary };
  'update kb': { created: boolean; kb: KbSummary };
  'remove kb': { removed: string; trashedTo: string };

  /** A tree, unless the call has a query, a filter, a sort order or `recursive`: then a page of `items`. */
  'list entry': InBase & Partial<EntryPage> & { tree?: TreeRoot };
  'get entry': InBase & { entry: EntryDetail; ancestors: EntryRef[]; children: TreeNode[]; chunks: Passage[] };
  'create entry': InBase & { entry: Entry };
  'update entry': InBase & { entry: Entry; changed: boolean };
  'move entry': InBase & { entry: EntryMeta; order: string[] };
  'remove entry': InBase & { id: string; path: string; trashed: boolean; removed: string[] };

  'list tag': InBase & { tags: TagRecord[] };
  'create tag': InBase & { tag: TagInfo };
  'remove tag': InBase & { name: string; affected: number };

  'list history': InBase & { id: string; revisions: RevisionInfo[] };
  'get history': InBase & Omit<Revision, 'text' | 'label'> & { id: string; diff?: RevisionDiff };
  'restore history': InBase & { entry: Entry };

  'list trash': InBase & { items: TrashItem[] };
  'restore trash': InBase & { entry: Entry; path: string };
  'purge trash': InBase & { purged: number };

  'related kb': InBase & RelatedGraph;
  'related entry': InBase & RelatedGraph;
  search: SearchResult & { kb?: string };
  stats: KbStats;
  ingest: IngestAnswer;
  sync: InBase & { report: SyncReport[] };
  enrich: InBase & { proposals: EnrichProposal[] };
  reindex: InBase & { result?: { ocr?: OcrReport } };
}

export interface ToolCall {
  action: string;
  target?: string;
  [argument: string]: unknown;
}

type AnswerTo<Name> = Name extends keyof ToolAnswers ? ToolAnswers[Name] : unknown;

/** The answer to a call, as far as the table has it. */
export type ToolAnswer<Call extends ToolCall> = Call extends { target: infer Target extends string }
  ? AnswerTo<`${Call['action']} ${Target}`>
  : AnswerTo<Call['action']>;
