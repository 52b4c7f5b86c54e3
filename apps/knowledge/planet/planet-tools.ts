/*
 * Builds the tools with which the nebula changes the knowledge base and offers them to Vue
 * components under one injection key. The enriching and the menus share one set of link edits, and
 * the menus also get the enriching, so it has to be created before them. The star a new link
 * starts from is held beside them.
 */
import { type InjectionKey, shallowRef } from 'vue';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { BrowseApi } from '../browsing/browse-api.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import type { EditorApi } from '../documents/editor-api.ts';
import { createLinkEdits } from '../links/edit-links.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { Running } from '../window/running.ts';
import type { WindowState } from '../window/state.ts';
import type { Status } from '../window/status.ts';
import { createEnriching } from './enriching.ts';
import type { PlanetNode } from './model.ts';
import type { PlanetApi } from './planet-api.ts';
import { type AskPane, createPlanetMenus } from './planet-menus.ts';

export type PlanetTools = ReturnType<typeof createPlanetTools>;
export const PLANET_TOOLS: InjectionKey<PlanetTools> = Symbol('nebula tools');

interface Context {
  shell: Shell;
  tr: Tr;
  state: WindowState;
  api: KnowledgeApi;
  browse: BrowseApi;
  editor: Pick<EditorApi, 'renameEntry'>;
  planet: PlanetApi;
  run: Running['run'];
  status: Status;
  ask: AskPane;
}

/** All that changes the knowledge base from within the nebula. */
export function createPlanetTools({ browse, ...context }: Context) {
  const links = createLinkEdits(context.api);
  /** The star whose new link is being chosen. */
  const linkFrom = shallowRef<PlanetNode | null>(null);
  // Writes the shared ref that is also returned; a second call simply replaces the star chosen
  // before.
  const startLink = (star: PlanetNode) => void (linkFrom.value = star);
  // `browse` was taken out of the context, so the enriching gets no more of it than `refreshTree`.
  const enriching = createEnriching({ ...context, links, refreshTree: browse.refreshTree });
  const menus = createPlanetMenus({ ...context, browse, links, enriching, startLink });
  return { links, linkFrom, startLink, enriching, menus };
}
