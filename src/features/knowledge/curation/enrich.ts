/*
 * Asks a model for better tags, summaries, titles and links for selected entries, and writes the
 * answers if the caller chose a writing mode. Entries are handled one at a time: link candidates
 * are gathered if needed, the model is asked, its reply is reduced to a proposal, and that
 * proposal is turned into a change against the entry as it stands by then. An entry that fails
 * becomes an error among the outcomes, and the run goes on. The outcomes finally give the counts,
 * the log record and the text.
 */
import { errorMessage } from '../../../common/errors.ts';
import { asText, asTexts, isOneOf, type JsonObject } from '../../../common/json.ts';
import type { Entry } from '../../../common/knowledge/entry.ts';
import { userMessage } from '../../../common/message/record.ts';
import { inTurn } from '../../../platform/foundation/in-turn.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { type ExtensionSetup, failureLine, reportProgress } from '../ingest/operation.ts';
import type { EntryChange, Extension, ExtensionContext, KbRuntime } from '../kernel-api.ts';
import { collectLinkCandidates, fullRef } from './link-candidates.ts';
import { enrichPrompt, OPS, type Proposal, type Question, readProposal } from './proposal.ts';
import { selectEntries, selectionOf } from './selection.ts';

const WRITE_MODES = ['preview', 'inferred', 'manual'] as const;
type WriteMode = (typeof WRITE_MODES)[number];

type Outcome = Proposal | { id: string; title: string; error: string };

/**
 * A valid `write` wins over `apply`: "preview" together with `apply: true` writes nothing. An
 * unknown mode is ignored, and then only a literal true leads to writing.
 */
function resolveWrite({ write, apply }: JsonObject): WriteMode {
  const named = asText(write).trim();
  if (isOneOf(WRITE_MODES, named)) return named;
  return apply === true ? 'manual' : 'preview';
}

/** What writing the proposal changes of the entry; empty when nothing. */
function changeFor(
  kb: string,
  entry: Entry,
  { tags = [], summary, newTitle, links = [] }: Proposal,
  write: WriteMode,
): EntryChange {
  // In this mode links are stored as inferred edges and nothing else of the proposal is written. A
  // proposal without links falls through and has its tags, summary and title written as usual.
  if (write === 'inferred' && links.length > 0)
    return { inferredLinks: links.map((link) => ({ ...link, via: 'llm' })) };
  // Stored links may name an entry of the same base by id alone, while proposed ones carry the
  // full form. Both must look alike before they are compared.
  const linked = new Set(entry.links.map(({ to }) => fullRef(kb, to)));
  // `add` returns the set, which is truthy, so the test also records the target: of two proposed
  // links to one entry only the first is kept.
  const newLinks = links.filter(({ to }) => !linked.has(to) && linked.add(to));
  // Lists are given in full with the existing items first, so `old` plus a proposed `new` becomes
  // `old, new`. Fields with nothing to add are left out, and an empty object tells the caller to
  // skip the update.
  return {
    ...(tags.length > 0 && { tags: [...new Set([...entry.tags, ...tags])] }),
    ...(summary && { summary }),
    ...(newTitle && { title: newTitle }),
    ...(newLinks.length > 0 && { links: [...entry.links, ...newLinks] }),
  };
}

function outcomeLines(kb: string, outcome: Outcome): string {
  if ('error' in outcome) return failureLine(outcome.title, outcome.error);
  const { id, title, applied, newTitle, tags, summary, links } = outcome;
  // Fields that were not proposed drop out in the filter below. An empty list of links is still
  // truthy and prints as "-", which shows that links were asked for but none were usable.
  const lines = [
    `- ${kb}/${id} ${title}${applied ? ' ✓' : ''}`,
    newTitle && `title → ${newTitle}`,
    tags && `tags: ${tags.join(', ')}`,
    summary && `summary: ${summary}`,
    links && `links: ${links.map(({ to, rel }) => `${to}(${rel})`).join(', ') || '-'}`,
  ];
  return lines.filter(Boolean).join('\n  ');
}

/** Has a model propose tags, summaries, titles and links, and writes them only when asked to. */
export function createEnrich({ kernel, config, logger, t }: ExtensionSetup) {
  async function proposeFor(entry: Entry, question: Question, { llm, signal }: ExtensionContext): Promise<Proposal> {
    // A client that comes with the call takes precedence over the kernel's own.
    const client = llm ?? kernel.deps.llm;
    // Thrown for each entry, inside the loop's `try`, so a missing model shows up as failed
    // entries and not as a failed run.
    if (!client?.gather) throw new Error(t('knowledge.noLlm'));
    const { model } = config.knowledge.enrich;
    const messages = [userMessage(enrichPrompt(entry, question, t))];
    const { text } = await client.gather({ messages, signal, ...(model && { model, exclusive: true }) });
    return readProposal(entry, text, question);
  }

  async function applyProposal({ meta, store }: KbRuntime, proposal: Proposal, write: WriteMode): Promise<Proposal> {
    // Read again: the entry may have been tagged or linked while the model was thinking.
    const entry = write === 'preview' ? null : store.getEntry(proposal.id);
    const change = entry ? changeFor(meta.id, entry, proposal, write) : {};
    // Reached with an empty change in a preview, when the entry has gone, or when the proposal
    // adds nothing. The proposal then goes back without `applied`.
    if (Object.keys(change).length === 0) return proposal;
    const { changed } = await kernel.updateEntry(meta.id, proposal.id, change);
    return changed ? { ...proposal, applied: true } : proposal;
  }

  const enrich: Extension = async (args, ctx, { ok, fail, format }) => {
    if (!args.kb) return fail(t('knowledge.paramRequired', { param: 'kb' }));
    const rt = await kernel.requireRuntime(asText(args.kb));
    const kb = rt.meta.id;
    const write = resolveWrite(args);
    const apply = write !== 'preview';
    // A preview works on a read-only base. For writing, permission is checked before the model is
    // asked anything.
    if (apply) kernel.requireWritable(rt);
    // Accepts a single name as well as a list.
    const named = asTexts([args.ops].flat());
    // Unknown names are dropped as long as a known one remains: `tags, dance` runs as `tags`,
    // while `dance` alone is refused.
    const ops = (named.length > 0 ? named : ['tags', 'summary']).filter((op) => isOneOf(OPS, op));
    if (ops.length === 0) return fail(t('knowledge.enrichBadOps', { ops: OPS.join('|') }));
    const selection = args.id ? { ids: args.id } : selectionOf(args);
    // At least one entry is taken even if the configured maximum is 0 or less. Entries beyond the
    // maximum are not part of the counts.
    const selected = selectEntries(rt.store, selection, t).slice(0, Math.max(1, config.knowledge.enrich.maxBatch));
    if (selected.length === 0) return fail(t('knowledge.listEmpty'));

    // Read once before the loop, so tags written during this run are not offered to later entries.
    const knownTags = rt.store.listTags().map(({ name }) => name);
    const asked = { ops, knownTags, instruction: asText(args.instruction).trim(), rels: asTexts(args.rels) };
    const proposals: Outcome[] = [];
    for await (const [index, { id, title }] of inTurn(selected.entries(), ctx)) {
      const entry = rt.store.getEntry(id);
      // An entry that vanished after the selection leaves no outcome, so the count may be lower
      // than the number selected.
      if (!entry) continue;
      try {
        // Candidates cost a search, so they are gathered only when links are asked for.
        const candidates = ops.includes('links') ? await collectLinkCandidates(kernel, rt, entry, args) : [];
        proposals.push(await applyProposal(rt, await proposeFor(entry, { ...asked, candidates }, ctx), write));
      } catch (error) {
        proposals.push({ id, title, error: errorMessage(error) });
      }
      reportProgress(ctx, t('knowledge.enrichProgress', { i: index + 1, n: selected.length, title }));
    }

    const count = proposals.length;
    // Counting by key works because `applied` is set only after a successful change and is
    // otherwise absent, not false.
    const applied = proposals.filter((outcome) => 'applied' in outcome).length;
    const failed = proposals.filter((outcome) => 'error' in outcome).length;
    logger.info(EVENTS.knowledge.enrichEnd, { kb, count, applied, failed, ops, write, apply });
    const mode = t(apply ? 'knowledge.enrichApplied' : 'knowledge.enrichProposed');
    const lines = [
      t('knowledge.enrichSummary', { count, applied, failed, mode }),
      ...proposals.map((outcome) => outcomeLines(kb, outcome)),
      ...(apply ? [] : [t('knowledge.enrichApplyHint')]),
    ];
    return ok({ kb, ops, write, apply, proposals, applied, failed }, lines.join('\n'), format);
  };

  return { enrich };
}
