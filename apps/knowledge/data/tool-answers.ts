import type { KbSummary, ListedKb } from '../../../src/common/knowledge/base.ts';
import type { Entry, EntryMeta } from '../../../src/common/knowledge/entry.ts';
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
