/*
 * Ties the name of each extractor type to the function that makes it. The built-in ones work with
 * an empty spec and are created together, while `command` and `mcp` are declared with a spec of
 * their own and are reached through the table.
 */
import type { JsonObject } from '../../../common/json.ts';
import type { Extractor } from '../contracts.ts';
import { createCommandExtractor, createMcpExtractor } from './declared.ts';
import { createDocumentExtractor } from './document.ts';
import { createAudioExtractor, createImageExtractor } from './media.ts';
import { createStoreExtractor, createTextExtractor, createVideoExtractor } from './plain.ts';
import type { SourceContext } from './source-context.ts';
import { createUrlExtractor } from './url.ts';

/** In the order in which they are asked. */
const BUILT_IN = {
  text: createTextExtractor,
  image: createImageExtractor,
  audio: createAudioExtractor,
  video: createVideoExtractor,
  document: createDocumentExtractor,
  url: createUrlExtractor,
  store: createStoreExtractor,
};

export const EXTRACTOR_FACTORIES = {
  ...BUILT_IN,
  command: createCommandExtractor,
  mcp: createMcpExtractor,
} satisfies Record<string, (spec: JsonObject, ctx: SourceContext) => Extractor>;

/**
 * `Object.values` keeps the order of `BUILT_IN`, so a caller that takes the first match asks
 * `text` first and `store` last.
 */
export function builtinExtractors(ctx: SourceContext): Extractor[] {
  return Object.values(BUILT_IN).map((create) => create({}, ctx));
}
