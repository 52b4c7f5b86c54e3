import { fileOps } from './file-ops.ts';
import type { IndexFile } from './files.ts';
import { dropPyGraph } from './fts/pinyin-graphs.ts';
import { ftsReadOps } from './fts/read-ops.ts';
import { ftsWriteOps } from './fts/write-ops.ts';
import { relatedOps } from './related-ops.ts';
import type { Role } from './schema.ts';
import { vecReadOps } from './vec/read-ops.ts';
import { vecWriteOps } from './vec/write-ops.ts';

function closeFullText(file: IndexFile): boolean {
  dropPyGraph(file);
  return fileOps['db.close'](file);
}

/** What each role's worker can do with a file. The bridge takes its types from here. */
export const OPS = {
  kb: { ...fileOps, ...ftsWriteOps, ...ftsReadOps, ...relatedOps, 'db.close': closeFullText },
  vec: { ...fileOps, ...vecWriteOps, ...vecReadOps },
};

export type OpName<R extends Role> = keyof (typeof OPS)[R] & string;

export type OpArgs<R extends Role, Op extends OpName<R>> = (typeof OPS)[R][Op] extends (
  file: IndexFile,
  args: infer Args,
) => unknown
  ? Args
  : never;

export type OpResult<R extends Role, Op extends OpName<R>> = (typeof OPS)[R][Op] extends (
  ...args: never
) => infer Result
  ? Awaited<Result>
  : never;

export interface DbWorkerRequest {
  id: number;
  /** The absolute path of the file. */
  db: string;
  op: string;
  args: unknown;
}

/** Replies may leave in another order than their requests came. */
export type DbWorkerReply = { id: number } & ({ ok: true; data: unknown } | { ok: false; error: string });
