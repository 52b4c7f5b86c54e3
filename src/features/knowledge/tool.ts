import type { ToolContext } from '../../agent/tools/context.ts';
import type { Tool } from '../../agent/tools/tool.ts';
import { asText, asTexts, isOneOf, type JsonObject } from '../../common/json.ts';
import { redactSecrets } from '../../platform/foundation/config/redact.ts';
import { probe } from '../../platform/foundation/file-probe.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { titlesOf } from './base-files.ts';
import { resolveTarget } from './tool/actions.ts';
import type { ToolApi } from './tool/call.ts';
import { knowledgeParameters } from './tool/parameters.ts';

/** An app may read the files of the workspace and create entries unasked, so it may also do both at once. */
function importsOwnFiles({ path, content, url, dir }: JsonObject, ctx: ToolContext): boolean {
  if (!ctx.structuredOutput || typeof path !== 'string' || [content, url, dir].some((source) => source != null))
    return false;
  const check = ctx.security.checkPath(path);
  if (!check.ok || !ctx.security.within(check.abs)) return false;
  const found = probe(check.abs, { followLinks: false });
  return found?.isFile() === true || found?.isDirectory() === true;
}

function needsApproval(args: JsonObject, ctx: ToolContext): boolean {
  const { action, target } = resolveTarget(args);
  // A provider can be a program to run, or an address to which texts and keys are sent.
  if (args.providers != null) return true;
  if (action === 'remove') return target === 'kb' || args.hard === true || (target === 'tag' && args.strip === true);
  if (action === 'enrich') return args.apply === true || isOneOf(['inferred', 'manual'], args.write);
  if (action === 'ingest') return !importsOwnFiles(args, ctx);
  return isOneOf(['purge', 'sync', 'batch'], action);
}

/** By the names that people know, where there are any; ids say nothing to whoever approves a call. */
function placeOf(kb: string, subject: string, root: string): string {
  const titles = root && kb ? titlesOf(root, kb, subject) : {};
  const place = [titles.base || kb, titles.entry || subject].filter(Boolean).join('/');
  return titles.base ? JSON.stringify(place) : place;
}

/** Models also send empty lists and records, which choose nothing. */
const holdsAny = (value: unknown): boolean =>
  typeof value === 'object' && value ? Object.values(value).some(holdsAny) : Boolean(value);

/** Without a choice, a batch is about every document of the base. */
const isAboutAll = (action: string, { id, ids, under, select, filter }: JsonObject) =>
  isOneOf(['batch', 'enrich'], action) && !holdsAny([id, ids, under, select, filter]);

function describeCall(args: JsonObject, t: Translate, root: string): string {
  const subject = [args.id, args.parent, args.name, args.path].map(asText).find(Boolean) ?? '';
  const call = resolveTarget(args);
  // Nobody is asked about a read, and there are many.
  const isRead = isOneOf(['list', 'get', 'search', 'related', 'stats'], call.action);
  const place = placeOf(asText(args.kb), subject, isRead ? '' : root);
  let line = t('knowledge.describe', { ...call, where: place && ` ${place}` });
  if (isAboutAll(call.action, args)) line += t('knowledge.describeAll');
  // Whoever approves an import has to see what will be read, and not only where it goes.
  const sources = asTexts([args.path, args.dir, args.url]).filter((source) => source !== subject);
  if (call.action === 'ingest' && sources.length > 0)
    line += t('knowledge.describeSources', { sources: sources.join(', ') });
  if (args.providers == null) return line;
  return line + t('knowledge.describeProviders', { providers: JSON.stringify(redactSecrets(args.providers)) });
}

/** All of the tool but its handler, which depends on where the kernel runs. The bases lie in the folder `root`. */
export function knowledgeToolRecord(t: Translate, root = ''): Omit<Tool, 'handler'> {
  return {
    name: 'knowledge',
    description: t('knowledge.toolDescription'),
    parameters: knowledgeParameters(t),
    danger: (args, ctx) => (needsApproval(args, ctx) ? 'confirm' : 'safe'),
    exclusive: true,
    describe: (args, translate = t) => describeCall(args, translate, root),
  };
}

/** The agent's way to the knowledge bases, and the data interface of the apps. */
export function createKnowledgeTool({ t, api, root }: { t: Translate; api: ToolApi; root: string }): Tool {
  return {
    ...knowledgeToolRecord(t, root),
    async handler(args, ctx) {
      if (args.action === 'ingest') await (await import('./ingest/supply.ts')).supplySources(args, ctx);
      return (await import('./tool/dispatch.ts')).runKnowledgeCall(args, ctx, api, t);
    },
  };
}
