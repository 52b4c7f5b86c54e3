import { computed, type InjectionKey, shallowRef } from 'vue';
import type { TagRecord } from '../../../src/common/knowledge/records.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { BrowseApi } from '../browsing/browse-api.ts';
import { pickVisibleTags } from '../browsing/rules/tags.ts';
import { type KnowledgeApi, LONG_CALL } from '../data/knowledge-api.ts';
import type { SearchApi } from '../search/search-api.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { Running } from '../window/running.ts';
import type { WindowState } from '../window/state.ts';

export type TagsApi = ReturnType<typeof createTagsApi>;
export const TAGS: InjectionKey<TagsApi> = Symbol('tag controller');

/** How many tags the manager shows at once. */
export const TAG_PAGE = 200;

/** A tag as far as a menu knows it. */
type KnownTag = Pick<TagRecord, 'name' | 'count'>;

interface Context {
  shell: Pick<Shell, 'os'>;
  tr: Tr;
  state: Pick<WindowState, 'kbId' | 'tagList'>;
  api: Pick<KnowledgeApi, 'inv'>;
  run: Running['run'];
  browse: Pick<BrowseApi, 'refreshTree' | 'setView' | 'tree' | 'list'>;
  search: Pick<SearchApi, 'sf' | 'toggleSearchTag'>;
}

/** The tags of the base: what they are called and look like, and lists that they narrow. */
export function createTagsApi({ shell, tr, state, api, run, browse, search }: Context) {
  const { os } = shell;
  const { kbId, tagList } = state;
  const { list, tree } = browse;
  /** What the open tag picker narrows. */
  const tagPickOpen = shallowRef<'' | 'browse' | 'search'>('');
  const tagLimit = shallowRef(TAG_PAGE);

  const chosenTags = computed(() => (tagPickOpen.value === 'search' ? search.sf.value.tags : list.lf.value.tags));

  const change = (call: { action: 'create' | 'update' | 'remove'; name: string; [field: string]: unknown }) =>
    run(async () => {
      await api.inv({ ...call, target: 'tag', kb: kbId.value }, LONG_CALL);
      await browse.refreshTree();
      return true;
    });

  const toggled = (tags: readonly string[], name: string) =>
    tags.includes(name) ? tags.filter((tag) => tag !== name) : [...tags, name];

  return {
    tagList,
    tagLimit,
    tagPickOpen,
    chosenTags,
    /** The tags that narrow the list on show, and the most used of the others. */
    browseTagPick: computed(() => pickVisibleTags(tagList.value, list.lf.value.tags)),

    /** True once it is there. */
    createTag: async (name: string) => name.trim() !== '' && !!(await change({ action: 'create', name: name.trim() })),

    saveTag: ({ name }: Pick<TagRecord, 'name'>, patch: Partial<Pick<TagRecord, 'description' | 'icon'>>) =>
      change({ action: 'update', name, ...patch }),

    /** A name that another tag has merges the two. */
    async renameTag({ name }: KnownTag): Promise<void> {
      const to = (await os.prompt(tr('tagRenameTo', { name }), name))?.trim();
      if (!to || to === name) return;
      if (tree.expanded.value.has(`g:${name}`)) tree.unfold(`g:${to}`);
      await change({ action: 'update', name, to });
    },

    async deleteTag({ name, count: n }: KnownTag): Promise<void> {
      if (n > 0 && !(await os.confirm(tr('tagDeleteStrip', { name, n })))) return;
      await change({ action: 'remove', name, strip: n > 0 });
    },

    openTagPick: (mode: 'browse' | 'search') => void (tagPickOpen.value = mode),
    closeTagPick: () => void (tagPickOpen.value = ''),

    togglePickTag(name: string): void {
      if (tagPickOpen.value === 'search') search.toggleSearchTag(name);
      else void list.narrow({ tags: toggled(list.lf.value.tags, name) });
    },

    async openTagManager(): Promise<void> {
      tagPickOpen.value = '';
      tagLimit.value = TAG_PAGE;
      await browse.setView('tags');
    },
  };
}
