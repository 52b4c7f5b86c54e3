import type { Stats } from 'node:fs';
import { probe } from '../../../../platform/foundation/file-probe.ts';
import type { Settings } from '../../config/settings.ts';
import type { KnowledgeFiles } from '../../files/knowledge-files.ts';
import type { ResolvedPath } from '../../files/paths.ts';
import type { FileScope } from '../../files/scope.ts';
import { notFound, type Exchange } from '../../http/answers.ts';

/** What a request names. For an attachment `abs` is its blob, while `name` stays the one that was asked for. */
export interface Target extends ResolvedPath {
  name: string;
  fromBlob?: true;
}

/** A request to the file API whose path has passed the guards. */
export interface FileRequest extends Exchange {
  target: Target;
  scope: FileScope;
  settings: Settings;
  knowledge: KnowledgeFiles;
}

/** With `followLinks` false, a link is there even when what it leads to is gone. */
export function requireExisting({ abs }: { abs: string }, options?: { followLinks: boolean }): Stats {
  const stat = probe(abs, options);
  if (!stat) throw notFound();
  return stat;
}
