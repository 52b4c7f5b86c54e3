/*
 * Puts the store, retrievers and embedder of a base into words for display. The label functions
 * turn a type into a dictionary key, and `describeCapabilities` translates that key or shows the
 * raw type when there is none.
 */
import type { ListedKb } from '../../../src/common/knowledge/base.ts';
import type { Tr } from '../texts/dictionary.ts';

/** Empty for a kind that the user knows by its own name. */
export const labelKbStore = (type: string): 'storeLocal' | '' =>
  ['', 'fs', 'sqlite'].includes(type) ? 'storeLocal' : '';

export function labelKbRetriever(type: string): 'retrieverKeyword' | 'retrieverSemantic' | '' {
  if (type === 'bm25') return 'retrieverKeyword';
  return type === 'vector' ? 'retrieverSemantic' : '';
}

type Described = Pick<ListedKb, 'providers' | 'errors'>;

/** How a base keeps its documents and finds them again. */
export function describeCapabilities({ providers, errors }: Described, tr: Tr) {
  // For example, "bm25" is shown as the text of `retrieverKeyword`, while an unlisted type "abc"
  // stays "abc".
  const named = (key: ReturnType<typeof labelKbStore | typeof labelKbRetriever>, type: string) =>
    key ? tr(key) : type;
  // An error with this prefix outranks a configured embedder, which then reads as failed and not
  // as on.
  const embedderFailed = errors.some((error) => error.startsWith('embedder:'));
  return {
    capsStore: named(labelKbStore(providers.store), providers.store),
    capsRetrievers: providers.retrievers.map((type) => named(labelKbRetriever(type), type)),
    embedderFailed,
    capsEmbedder: tr(embedderFailed ? 'embedderError' : providers.embedder ? 'embedderOn' : 'embedderOff'),
  };
}
