// The lines between a host and its knowledge service: one JSON object each, on the service's standard streams.
import type { Config } from '../../../common/config.ts';
import { isRecord, jsonLine, type JsonObject, parseJson } from '../../../common/json.ts';
import type { KnowledgeChange } from '../../../common/knowledge/base.ts';
import { splitLines } from '../../../platform/foundation/line-splitter.ts';
import type { Paths } from '../../../platform/foundation/paths.ts';
import type { KnowledgePrint } from '../../../platform/security/knowledge-copy.ts';
import type { KnowledgeSnapshot } from '../prompt-section.ts';

export const LIFECYCLE_HOOKS = ['beforeSearch', 'afterSearch', 'beforeIngest', 'afterIngest'] as const;

/** The id under which a failed first boot is reported. */
export const BOOT_ID = 'boot';

export interface BootSettings {
  paths: Paths;
  config: Config;
}

/** What crosses the pipe of a tool's context. */
export interface CallContext {
  sessionId?: string;
  bound?: string[];
  workspaceRoot?: string;
  format?: string;
  structuredOutput?: boolean;
  channel?: string;
}

export interface Call extends Partial<BootSettings> {
  op: string;
  name: string;
  args: unknown;
  ctx?: CallContext;
}

export interface Answer {
  data?: unknown;
  /** The excerpts that a tool call showed the model, for the host's guard against verbatim copies. */
  prints?: KnowledgePrint[];
}

export interface Delta {
  text: string;
  kind: 'text' | 'thinking';
}

export type HostLine =
  | ({ t: 'boot'; hasLifecycle: boolean } & BootSettings)
  | ({ t: 'call'; id: string } & Call)
  | { t: 'parent-ok'; id: string; data?: unknown }
  | { t: 'parent-err'; id: string; error?: string };

export type ServiceLine =
  | { t: 'ready' | 'snapshot'; snapshot?: KnowledgeSnapshot }
  | ({ t: 'ok'; id: string } & Answer)
  | { t: 'err'; id: string; error?: string }
  | { t: 'changed'; payload?: KnowledgeChange }
  | { t: 'event'; name: string; payload: JsonObject }
  | { t: 'delta'; id: string; payload: Delta }
  | { t: 'parent'; id: string; op: string; args?: JsonObject };

export const encodeLine = (line: HostLine | ServiceLine) => jsonLine(line);

/** A listener for a stream's bytes. Both ends are this program, so a JSON object is taken to be what its kind says. */
export function readLines<Line extends HostLine | ServiceLine>(handle: (line: Line) => void): (chunk: Buffer) => void {
  return splitLines((text) => {
    const line = parseJson(text);
    if (isRecord(line)) handle(line as Line);
  });
}
