import type { ToolContext } from '../../../agent/tools/context.ts';
import type { KbSummary } from '../../../common/knowledge/base.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { Extension, ExtensionName, KnowledgeDeps } from '../kernel-api.ts';
import type { Catalogue } from '../kernel/catalogue.ts';
import type { KernelOperations } from '../kernel/lazy-operations.ts';
import { normTags } from '../text/names.ts';
import type { KnowledgeArgs } from './parameters.ts';

/** The kernel as the tool sees it. */
export interface ToolApi extends KernelOperations, Pick<Catalogue, 'listKbs' | 'createKb' | 'removeKb'> {
  enabled: boolean;
  ready: () => Promise<unknown>;
  extensions: Record<ExtensionName, Extension>;
  getKbSummary: (kb: string) => Promise<KbSummary>;
  getBoundKbs: NonNullable<KnowledgeDeps['getBoundKbs']>;
}

export interface Call {
  args: KnowledgeArgs;
  /** A caller that knows its user may say who it is, for the count of visitors. */
  ctx: Partial<ToolContext> & { userId?: string };
  api: ToolApi;
  t: Translate;
  /** The text of a mandatory argument; throws when it is missing or blank. */
  need: (param: keyof KnowledgeArgs) => string;
}

/** A failure is thrown. */
export type Handler = (call: Call) => Promise<{ data: object; text: string }>;

type Line = string | false | undefined;

export const lines = (...parts: (Line | Line[])[]) => parts.flat().filter(Boolean).join('\n');
export const tagSuffix = (tags: readonly string[] = []) => (tags.length > 0 ? ` [${tags.join(', ')}]` : '');

/** Tags come as a list, or as a text with commas. */
export function tagsArgument({ tags }: KnowledgeArgs): string[] | undefined {
  return typeof tags === 'string' ? normTags(tags) : tags;
}
