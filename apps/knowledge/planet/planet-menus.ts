/*
 * Builds the context menus of the map and carries out what is chosen in them. Items that ask hand
 * documents to the chat, items that look around set the mode and focus of the map, and most items
 * that write go through `change`, which reads the tree and the map again afterwards. Writing is
 * disabled while the base is read-only, and for stars and lines that start in another base. Stars
 * are passed in as they were when the menu opened, so their values can be older than the map.
 */
import type { MenuItem } from '../../../web/core/records/menu.ts';
import type { AskScope } from '../../../web/shell/chat-pane/window-fields.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { BrowseApi } from '../browsing/browse-api.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import type { EditorApi } from '../documents/editor-api.ts';
import { normTags } from '../entries/tags.ts';
import type { LinkEdits } from '../links/edit-links.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { TreeDragItem } from '../tree/drag-payloads.ts';
import type { Running } from '../window/running.ts';
import type { createEnriching } from './enriching.ts';
import { planetNodeMatchesStyle } from './filters.ts';
import { nodeKey, planetDisplayTitle, type PlanetEdge, type PlanetNode } from './model.ts';
import type { PlanetApi, PlanetMode } from './planet-api.ts';

/** The chat beside the window. */
export interface AskPane {
  /**
   * Null stands for the whole base.
   */
  askAbout(scope: AskScope | null): void;
  addItemsToChat(items: readonly TreeDragItem[]): void;
}

interface Context {
  shell: Shell;
  tr: Tr;
  api: KnowledgeApi;
  browse: Pick<BrowseApi, 'jumpTo' | 'isFav' | 'toggleFav' | 'refreshTree' | 'readonly' | 'kb' | 'moving'>;
  editor: Pick<EditorApi, 'renameEntry'>;
  planet: PlanetApi;
  enriching: ReturnType<typeof createEnriching>;
  links: LinkEdits;
  run: Running['run'];
  ask: AskPane;
  /** Shows the field in which a star's new link is found. */
  startLink(star: PlanetNode): void;
}

const itemOf = (node: PlanetNode): TreeDragItem => {
  return { kind: 'entry', id: node.id, title: planetDisplayTitle(node), path: node.path };
};

/** What can be done with a star, a line and the space between them. */
export function createPlanetMenus(context: Context) {
  const { shell, tr, api, browse, editor, planet, enriching, links, run, ask, startLink } = context;
  const { os } = shell;

  /** The map shows a change at once. */
  async function change(work: () => Promise<unknown>): Promise<void> {
    // Gives true whatever the work itself returns, so an answer without content still leads to the
    // refresh below.
    const done = await run(async () => {
      await work();
      return true;
    });
    if (done) await Promise.all([browse.refreshTree(), planet.loadPlanetGraph()]);
  }
  const update = ({ kb, id }: PlanetNode, changes: object) =>
    change(() => api.inv({ action: 'update', target: 'entry', kb, id, ...changes }));

  const askPlanet = (node: PlanetNode) => ask.askAbout(itemOf(node));

  function askPlanetHood(node: PlanetNode): void {
    const key = nodeKey(node);
    const { edges } = planet.planetGraph.value;
    // A line counts from either end. Two stars linked in both directions would bring the neighbour
    // twice, hence the set below. The graph is the unfiltered one, so neighbours hidden by a
    // filter are included.
    const ends = edges.flatMap(({ from, to }) => (from === key ? [to] : to === key ? [from] : []));
    const near = [...new Set(ends)].flatMap((end) => planet.nodeOf(end) ?? []);
    askPlanet(node);
    ask.addItemsToChat([node, ...near].map(itemOf));
  }

  /** Without a filter that means the whole base. */
  function askPlanetVisible(): void {
    const { query, lens } = planet.style.value;
    const { group, origin, rel } = planet.filter.value;
    // A group alone doesn't count as narrowing, because it can be asked about through the document
    // at its top: the group `guides` stands for the star whose path is `guides`. With a search,
    // lens, origin or relation set as well, the stars are handed over one by one instead.
    const isNarrowed = [query.trim(), lens, origin, rel].some(Boolean);
    const top = group ? planet.planetGraph.value.nodes.find(({ path }) => path === group) : undefined;
    if (!isNarrowed) return ask.askAbout(top ? itemOf(top) : null);
    const { nodes, edges } = planet.shownGraph.value;
    // Built from the lines that the filters leave, so a star whose lines are all filtered out is
    // not in this set.
    const linked = new Set(edges.flatMap(({ from, to }) => [from, to]));
    // The filters are already applied to these stars; the search text and the lens belong to the
    // style and are applied here.
    const visible = nodes.filter((node) => planetNodeMatchesStyle(node, planet.style.value, linked));
    if (visible.length > 0) ask.addItemsToChat(visible.map(itemOf));
    else os.notify(tr('planetNoVisible'), '', { type: 'info', channel: 'toast' });
  }

  async function editTags(node: PlanetNode): Promise<void> {
    const tags = await os.prompt(`${tr('tags')} (${tr('tagsPh')})`, node.tags.join(', '));
    // Only null means cancelled. An empty answer goes on and is saved.
    if (tags !== null) await update(node, { tags: normTags(tags) });
  }

  async function rename(node: PlanetNode): Promise<void> {
    const title = (await os.prompt(tr('entryTitle'), planetDisplayTitle(node)))?.trim();
    // Compared with the stored title, not with the one displayed. A document without a title
    // offers its file name, and accepting that unchanged writes it as the title. A cancelled or
    // blank answer changes nothing.
    if (title && title !== node.title) await change(() => editor.renameEntry(node.kb, node.id, title));
  }

  async function remove(node: PlanetNode): Promise<void> {
    if (!(await os.confirm(tr('planetDeleteConfirm', { title: planetDisplayTitle(node) })))) return;
    const { kb, id } = node;
    await change(async () => {
      await api.inv({ action: 'remove', target: 'entry', kb, id });
      // Before the map is read again, which asks for what surrounds the selected star.
      if (planet.planetSelKey.value === nodeKey(node)) planet.clearSelection();
    });
  }

  async function see(node: PlanetNode, mode: PlanetMode): Promise<void> {
    // Set first, because `loadPlanetFocus` goes by the current mode. `setPlanetMode` would not do
    // here, as it loads the focus of the star selected before this one.
    planet.planetMode.value = mode;
    await planet.loadPlanetFocus(nodeKey(node));
  }

  // A function, so each menu goes by the state at the moment it opens.
  const readonly = () => browse.readonly.value;

  return {
    askPlanet,

    planetDocMenu(event: MouseEvent, node: PlanetNode): void {
      // The window writes only to its own base.
      const isForeign = node.kb !== browse.kb.value?.id;
      const disabled = readonly() || isForeign;
      // Favourites are looked up by id alone, so a star of another base could pass for one through
      // an equal id.
      const isFavorite = !isForeign && browse.isFav(node.id);
      os.contextMenu(event, [
        { icon: 'chat', label: tr('planetAsk'), disabled: isForeign, fn: () => askPlanet(node) },
        { icon: 'chat', label: tr('planetAskHood'), disabled: isForeign, fn: () => askPlanetHood(node) },
        { icon: 'eye', label: tr('planetOpen'), fn: () => browse.jumpTo(node.kb, node.id) },
        '-',
        { icon: 'sparkles', label: tr('planetSeeOrbit'), fn: () => see(node, 'orbit') },
        { icon: 'sparkles', label: tr('planetSeeHood'), fn: () => see(node, 'hood') },
        '-',
        { icon: 'link', label: tr('planetMakeLink'), disabled, fn: () => startLink(node) },
        {
          icon: 'move',
          label: tr('moveTo'),
          disabled,
          // Moving doesn't go through `change`; it is handed the reload of the map instead.
          fn: () => browse.moving.pickMove([node], planet.loadPlanetGraph),
        },
        { icon: 'tag', label: tr('tags'), disabled, fn: () => editTags(node) },
        { icon: 'pen', label: tr('rename'), disabled, fn: () => rename(node) },
        {
          icon: 'pin',
          label: tr(node.pinned ? 'unpin' : 'pin'),
          disabled,
          // Sends the opposite of what the label was chosen by, so the item does what it says even
          // if the pin has changed since.
          fn: () => update(node, { pinned: !node.pinned }),
        },
        {
          icon: 'star',
          label: tr(isFavorite ? 'unfav' : 'fav'),
          disabled: isForeign,
          // Available in a read-only base too, and the map isn't read again, as its stars don't
          // carry this mark.
          fn: () => browse.toggleFav({ id: node.id }),
        },
        '-',
        { icon: 'sparkles', label: tr('planetTidy'), disabled, fn: () => enriching.enrichPlanetStar(node) },
        { icon: 'sparkles', label: tr('planetSuggestLinks'), disabled, fn: () => enriching.suggestPlanetLinks(node) },
        '-',
        { icon: 'trash', label: tr('planetDelete'), danger: true, disabled, fn: () => remove(node) },
      ] satisfies MenuItem[]);
    },

    // The last item works as a switch: chosen while the lens for gaps is on, it clears the lens.
    planetSpaceMenu(event: MouseEvent): void {
      os.contextMenu(event, [
        { icon: 'chat', label: tr('planetSpaceAsk'), fn: askPlanetVisible },
        {
          icon: 'sparkles',
          label: tr('planetSuggestLinks'),
          disabled: readonly(),
          fn: enriching.runPlanetEnrich,
        },
        { icon: 'filter', label: tr('planetLensGaps'), fn: () => planet.setPlanetLens('gaps') },
      ] satisfies MenuItem[]);
    },

    planetEdgeMenu(edge: PlanetEdge, event: MouseEvent): void {
      const source = planet.nodeOf(edge.from);
      // A relation is removed at the document it starts from, so the base of that one decides,
      // even if the line leads into another base.
      const disabled = readonly() || source?.kb !== browse.kb.value?.id;
      const unlink = async () => {
        if (source) await change(() => links.remove(source.kb, source.id, edge.to));
        // The reload renews the selection only when a star is selected, so without this a removed
        // line could stay selected.
        planet.planetSelEdge.value = null;
      };
      os.contextMenu(event, [{ icon: 'unlink', label: tr('unlink'), danger: true, disabled, fn: unlink }]);
    },

    addPlanetLink: async (from: PlanetNode, to: string): Promise<void> => {
      // Asked again here, because the link is picked in a field that is used after the menu has
      // closed.
      if (!readonly()) await change(() => links.add(from.kb, from.id, { to }));
    },
  };
}
