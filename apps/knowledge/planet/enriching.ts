/*
 * Sends documents to the model through the knowledge API and holds what comes back until the user
 * accepts it. Link proposals go through a selection, one guarded run and a pending list, from
 * which single links are accepted. Tags, summary and title for one star take a shorter path: they
 * are fetched, shown as one proposal and then written as an update. The refs are shared with the
 * view, and watchers keep them in step with the open base and the visited star. After something is
 * written, the graph is loaded again so that the map shows it.
 */
import { reactive, shallowRef, watch } from 'vue';
import { entryLinkKey, splitKey } from '../../../src/common/knowledge/link-keys.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import type { EnrichProposal } from '../data/tool-answers.ts';
import type { LinkEdits } from '../links/edit-links.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { Running } from '../window/running.ts';
import type { WindowState } from '../window/state.ts';
import type { Status } from '../window/status.ts';
import { nodeKey, planetDisplayTitle, type PlanetNode } from './model.ts';
import type { PlanetApi } from './planet-api.ts';

const ENRICH_MS = 180_000;

/** A link that waits for the user's yes. It knows where it belongs. */
export interface PendingLink {
  key: string;
  from: { kb: string; id: string };
  fromTitle: string;
  to: string;
  toTitle: string;
  rel: string;
  note: string;
}

/** A proposal with the star that it is for, whatever is selected by then. */
export type Tidying = Pick<EnrichProposal, 'newTitle' | 'tags' | 'summary'> & { star: PlanetNode };

/** The documents of a run; without ids or a document above them, the whole base. */
interface Selection {
  kb: string;
  select: { ids?: string[]; under?: string };
}

interface Context {
  shell: Shell;
  tr: Tr;
  state: Pick<WindowState, 'kbId' | 'sel'>;
  api: KnowledgeApi;
  links: LinkEdits;
  planet: PlanetApi;
  run: Running['run'];
  status: Status;
  refreshTree(): Promise<unknown>;
}

/**
 * Takes the Western and the full-width comma and drops empty parts, so "a, ,b" gives a and b, and
 * an empty text gives an empty list.
 */
const splitCsv = (text: string) =>
  text
    .split(/[,，]/)
    .map((part) => part.trim())
    .filter(Boolean);

/** Has the model propose links for many documents, and tags, a summary and a title for one. */
export function createEnriching({ shell, tr, state, api, links, planet, run, status, refreshTree }: Context) {
  const { os } = shell;
  const { kbId } = state;
  const planetForm = reactive({
    scope: 'all' as 'all' | 'under' | 'sel',
    instruction: '',
    rels: 'parent',
    pinDocs: '',
    pinTags: '',
    write: 'preview' as 'preview' | 'inferred' | 'manual',
  });
  const planetBusy = shallowRef(false);
  const planetTicker = shallowRef('');
  // A shallow ref notices only a new value, so the list is replaced and never changed in place.
  const planetPending = shallowRef<readonly PendingLink[]>([]);
  const planetProposal = shallowRef<Tidying | null>(null);

  watch(planetPending, (pending) => {
    // Both ends are marked on the map; "to" is a key already, "from" still has to be made into
    // one.
    planet.suggested.value = new Set(pending.flatMap(({ from, to }) => [nodeKey(from), to]));
  });
  // They would be written into another base.
  watch(kbId, () => {
    planetPending.value = [];
    planetProposal.value = null;
    planetTicker.value = '';
  });
  // The scope follows the visit: arriving at a star narrows it to that star, leaving widens it to
  // the whole base.
  watch(planet.visit, ({ id }) => (planetForm.scope = id ? 'sel' : 'all'));

  async function enrich(kb: string, args: object): Promise<EnrichProposal[]> {
    const call = { action: 'enrich', kb, ...args } as const;
    const answer = await api.inv(call, { timeoutMs: ENRICH_MS, reportError: false });
    const proposals = answer?.proposals ?? [];
    const failure = proposals.find(({ error }) => error)?.error;
    // A run fails only when every document failed. With some good answers among them the failed
    // ones are passed over, and an empty answer is no failure.
    if (failure && proposals.every(({ error }) => error)) throw new Error(failure);
    return proposals;
  }

  /** What the documents are called. Not all of them are stars. */
  async function titlesOf(keys: readonly string[]): Promise<(key: string) => string> {
    // Only documents that are not on the map need a request, one for each base they belong to.
    const unknown = keys.filter((key) => !planet.nodeOf(key)).map(splitKey);
    const found = [...Map.groupBy(unknown, ({ kb }) => kb)].map(async ([kb, entries]) => {
      const ids = entries.map(({ id }) => id);
      // They show by their ids then.
      const metas = await api.entryMetas(kb, ids).catch(() => []);
      return metas.map(({ id, title }) => [`${kb}/${id}`, title] as const);
    });
    const titles = new Map<string, string>((await Promise.all(found)).flat());
    return (key) => {
      const node = planet.nodeOf(key);
      // The star's own title comes first, then the fetched one; an empty or absent title falls
      // back to the id.
      return node ? planetDisplayTitle(node) : titles.get(key) || splitKey(key).id || key;
    };
  }

  /** The documents that a run is about; null when the chosen scope has none. */
  function selectionOf({ scope }: typeof planetForm): Selection | null {
    if (scope === 'all') return { kb: kbId.value, select: {} };
    const star = planet.planetHud.value?.node;
    // The star shown on the map wins over the entry selected in the window, and it brings its own
    // base along.
    const entry = star ?? (state.sel.value && { kb: kbId.value, id: state.sel.value.id });
    if (!entry) return null;
    return { kb: entry.kb, select: scope === 'sel' ? { ids: [entry.id] } : { under: entry.id } };
  }

  async function proposeLinks(chosen: Selection | null): Promise<void> {
    // The flag is set below before anything is awaited, so a second click during a run ends here.
    if (planetBusy.value) return;
    if (!chosen?.kb) {
      os.notify(tr('planetNothingSelected'), '', { type: 'info', channel: 'toast' });
      return;
    }
    const { kb, select } = chosen;
    // Read once before the request, so that editing the form meanwhile does not change how the
    // answer is treated.
    const { instruction, write, pinDocs, pinTags } = planetForm;
    const rels = splitCsv(planetForm.rels);
    planetBusy.value = true;
    planetTicker.value = select.ids ? tr('planetTickerRun', { n: select.ids.length }) : tr('planetRunning');
    try {
      const proposals = await enrich(kb, {
        ops: ['links'],
        select,
        write,
        candidates: { docs: splitCsv(pinDocs), tags: splitCsv(pinTags) },
        signals: ['similar', 'llm'],
        ...(instruction.trim() && { instruction }),
        ...(rels.length > 0 && { rels }),
      });
      if (kb !== kbId.value && !planet.nodeOf(`${kb}/${select.ids?.[0] ?? ''}`)) {
        planetTicker.value = '';
        return;
      }
      // What was written needs no yes any more.
      const found = write === 'preview' ? proposals : [];
      const targets = found.flatMap(({ links: proposed = [] }) => proposed.map(({ to }) => entryLinkKey(to, kb)));
      // The names are fetched for all targets together, before the list is built, so that it
      // appears complete.
      const titleOf = await titlesOf(targets);
      if (kb !== kbId.value) return;
      // One entry for each proposed link. A link without a relation takes the first one from the
      // form, or else "related".
      planetPending.value = found.flatMap(({ id, title, links: proposed = [] }) =>
        proposed.map(({ to, rel, note = '' }) => {
          const key = entryLinkKey(to, kb);
          const from = { kb, id };
          return {
            key: `${nodeKey(from)}:${key}`,
            from,
            fromTitle: title || id,
            to: key,
            toTitle: titleOf(key),
            rel: rel || rels[0] || 'related',
            note,
          };
        }),
      );
      // Counts all proposals and not just the pending ones, so links that were written directly
      // are reported too.
      const n = proposals.reduce((sum, proposal) => sum + (proposal.links?.length ?? 0), 0);
      planetTicker.value = n > 0 ? tr('planetTickerFound', { n }) : tr('planetTickerIdle');
      if (write !== 'preview') await planet.loadPlanetGraph();
    } catch (error) {
      shell.notifyFailure(error);
      planetTicker.value = tr('planetTickerIdle');
    } finally {
      // Runs after the early returns above as well, otherwise the button would stay locked.
      planetBusy.value = false;
    }
  }

  return {
    planetForm,
    planetBusy,
    planetTicker,
    planetPending,
    planetProposal,
    runPlanetEnrich: () => proposeLinks(selectionOf(planetForm)),

    async acceptPlanetSuggest(pending: PendingLink): Promise<void> {
      const { from, to, rel, note } = pending;
      const done = await run(() => links.add(from.kb, from.id, { to, rel, note }));
      // Undefined means that nothing was added; the link then stays in the list and can be tried
      // again.
      if (done === undefined) return;
      // The key is made of the two ends without the relation, so further proposals from the same
      // document to the same target leave together with this one.
      planetPending.value = planetPending.value.filter(({ key }) => key !== pending.key);
      await planet.loadPlanetGraph();
    },

    /** Proposes links for one star, and for no other. */
    async suggestPlanetLinks(star: PlanetNode): Promise<void> {
      planetForm.scope = 'sel';
      // Not awaited: the map may load the surroundings while the model is at work.
      void planet.loadPlanetFocus(nodeKey(star));
      // Passes the star itself instead of reading the form, since what is shown on the map may
      // change.
      await proposeLinks({ kb: star.kb, select: { ids: [star.id] } });
    },

    async enrichPlanetStar(star: PlanetNode): Promise<void> {
      status.set('enrich', tr('busy'));
      const proposals = await run(() => enrich(star.kb, { id: star.id, ops: ['tags', 'summary', 'title'] }));
      status.set('enrich', '');
      const { newTitle, tags = [], summary } = proposals?.[0] ?? {};
      // The star is stored along with the proposal, because the selection may have moved on by the
      // time the user applies it.
      if (newTitle || tags.length > 0 || summary) planetProposal.value = { star, newTitle, tags, summary } as Tidying;
      else if (proposals) os.notify(tr('enrichNone'), '', { type: 'info' });
    },

    async applyPlanetProposal({ star: { kb, id }, newTitle, tags = [], summary }: Tidying): Promise<void> {
      const done = await run(async () => {
        // As it is now: somebody may have tagged it since.
        const entry = tags.length > 0 ? await api.getEntry(kb, id) : undefined;
        // Only what was proposed is sent, so empty fields do not overwrite anything. Tags are
        // joined without duplicates: a and b, with b and c proposed, become a, b and c.
        const changes = {
          ...(newTitle && { title: newTitle }),
          ...(tags.length > 0 && { tags: [...new Set([...(entry?.tags ?? []), ...tags])] }),
          ...(summary && { summary }),
        };
        await api.inv({ action: 'update', target: 'entry', kb, id, ...changes });
        // Something other than undefined, by which a finished update is told from a failed one.
        return true;
      });
      // The proposal stays open after a failure, so it can be applied again.
      if (!done) return;
      planetProposal.value = null;
      await Promise.all([refreshTree(), planet.loadPlanetGraph()]);
    },
  };
}
