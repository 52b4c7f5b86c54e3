/*
 * Keeps the state of a word cloud that can be narrowed to chosen parts of speech. The choice and
 * the tags learnt earlier are loaded from storage, and tagging waits for `ready` so that it works
 * on both. Words without a tag go to a language model in one batch; what can be read from its
 * answer joins the tags, which are trimmed and stored. The terms on show are computed from the
 * same refs, so they follow the choice, the tags and the statistics by themselves.
 */
import { computed, type Ref, shallowRef } from 'vue';
import type { Os } from '../../../web/shell/api/app-api.ts';
import type { SharedKey } from '../data/storage-keys.ts';
import type { Tr } from '../texts/dictionary.ts';
import {
  CLOUD_POS,
  CLOUD_POS_BATCH,
  filterCloudByPos,
  normalizeCloudPos,
  parsePosTags,
  type PartOfSpeech,
  type PosTags,
  readPosCache,
  trimPosCache,
} from './parts-of-speech.ts';
import type { StatsAnswer } from './merge-stats.ts';
import { CLOUD_LIMIT, indexTermsFromStats } from './word-cloud.ts';

const CLOUD_POS_KEY: SharedKey = 'cloudPos';
const TAGS_KEY: SharedKey = 'cloudPosTags';

const NOTES = { tagging: 'cloudPosTagging', noModel: 'cloudPosNoModel', failed: 'cloudPosFailed' } as const;

interface Context {
  os: Pick<Os, 'storage' | 'pickModel' | 'invoke'>;
  tr: Tr;
  /** What the cloud is about. */
  stats: Readonly<Ref<StatsAnswer | null>>;
}

/** Narrows the word cloud to parts of speech, which the user's model names once for each word. */
export function createCloudFilter({ os, tr, stats }: Context) {
  // Shallow refs notice only a new value, so the choice and the tags are replaced as a whole and
  // not changed in place.
  const cloudPos = shallowRef(normalizeCloudPos());
  const tags = shallowRef<PosTags>({});
  const progress = shallowRef<keyof typeof NOTES | ''>('');
  /** Each word is sent once in a window, whatever the answer. */
  const sent = new Set<string>();
  // The number of the newest run. An older run that ends later finds another number here and
  // leaves the progress alone.
  let latest = 0;

  // Without them every window begins with the defaults, and words are asked about again.
  const read = (key: SharedKey) => os.storage.get(key, null).catch(() => null);
  // Nobody waits for the write, and a failed one is ignored: the value still holds in this window.
  const store = (key: SharedKey, value: unknown) => void os.storage.set(key, value).catch(() => {});
  const ready = Promise.all([read(CLOUD_POS_KEY), read(TAGS_KEY)]).then(([pos, cache]) => {
    cloudPos.value = normalizeCloudPos(pos);
    tags.value = readPosCache(cache);
  });

  /** Asks about the words that nobody has looked at. */
  async function tagCloudPos(): Promise<void> {
    await ready;
    const terms = indexTermsFromStats(stats.value, CLOUD_POS_BATCH).map(({ term }) => term);
    // `Object.hasOwn` matters because a word such as "constructor" would otherwise seem to be
    // tagged already. `sent` leaves out words that the model was asked about but did not tag.
    const batch = terms.filter((term) => !Object.hasOwn(tags.value, term) && !sent.has(term));
    // The choice is looked at only after `ready`, when the stored one is in place. Leaving before
    // `latest` is raised keeps an idle call from taking the progress away from a run under way.
    if (!cloudPos.value.on || batch.length === 0) return;
    const current = ++latest;
    const finish = (outcome: typeof progress.value) => {
      if (current === latest) progress.value = outcome;
    };
    progress.value = 'tagging';

    const model = await os.pickModel().then(
      (picked) => picked.model,
      () => '',
    );
    // The words are not yet marked as sent here, so they can be asked about once a model can be
    // had.
    if (!model) return finish('noModel');
    for (const term of batch) sent.add(term);
    const prompt = tr('cloudPosPrompt', { terms: batch.join('\n') });
    const call = { action: 'ask', model, system: tr('cloudPosSystem'), prompt };
    const answer = await os.invoke<{ text?: string }>('llm', call, { reportError: false }).catch(() => null);
    // A failed call gives an empty text, which yields no tags and ends as "failed", just like an
    // answer that cannot be read.
    const found = parsePosTags(answer?.data?.text ?? '', batch);
    if (Object.keys(found).length === 0) return finish('failed');
    // The tags are read again after the wait, so those another run added meanwhile are kept. New
    // words go to the end, and trimming cuts from the front.
    tags.value = trimPosCache({ ...tags.value, ...found });
    store(TAGS_KEY, tags.value);
    finish('');
  }

  function setCloudPos(change: Partial<typeof cloudPos.value>): void {
    cloudPos.value = { ...cloudPos.value, ...change };
    store(CLOUD_POS_KEY, cloudPos.value);
  }

  return {
    ready,
    cloudPos,
    tagCloudPos,
    cloudPosOptions: computed(() => CLOUD_POS.map((id) => ({ id, label: tr(`cloudPos_${id}`) }))),
    cloudPosNote: computed(() => (cloudPos.value.on && progress.value ? tr(NOTES[progress.value]) : '')),

    statCloudTerms: computed(() => {
      const { on, keep } = cloudPos.value;
      if (!on) return indexTermsFromStats(stats.value);
      // The larger pool is filtered first and cut to the cloud's size afterwards. Cutting first
      // would leave a thin cloud whenever many words are filtered out.
      const pool = indexTermsFromStats(stats.value, CLOUD_POS_BATCH);
      return filterCloudByPos(pool, tags.value, keep).slice(0, CLOUD_LIMIT);
    }),

    setCloudPosOn(on: boolean): void {
      setCloudPos({ on });
      if (on) void tagCloudPos();
      else progress.value = '';
    },

    /** The last one stays. */
    toggleCloudPos(id: PartOfSpeech): void {
      const { keep } = cloudPos.value;
      // Going through `CLOUD_POS` keeps the fixed order: with noun and vn kept, toggling propn
      // gives noun, propn, vn. Toggling the only one left gives an empty list, which is not
      // stored.
      const next = CLOUD_POS.filter((part) => (part === id ? !keep.includes(part) : keep.includes(part)));
      if (next.length > 0) setCloudPos({ keep: next });
    },
  };
}
