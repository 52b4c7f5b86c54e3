// The extractors that need neither a model nor a program.
import { readFile } from 'node:fs/promises';
import type { JsonObject } from '../../../common/json.ts';
import { decodeUnlabelled } from '../../../common/text-encoding.ts';
import type { Extractor } from '../contracts.ts';
import { CODE_EXTS, DOC_EXTS, modalityOf, stemOf } from './file-types.ts';
import { isGarbled } from './garbled.ts';
import type { SourceContext } from './source-context.ts';
import { fileInfo, matchFiles, storeOnly } from './source-file.ts';

export function createTextExtractor(_spec: JsonObject, { config, t }: SourceContext): Extractor {
  const { maxFileBytes } = config.knowledge.ingest;
  const [isText, isCode] = [matchFiles('text'), matchFiles('code')];
  return {
    kind: 'extractor',
    type: 'text',
    // Document extensions are refused even where the text or code patterns would accept them,
    // which leaves them to another extractor.
    match: (criteria) => !DOC_EXTS.has(criteria.ext ?? '') && (isText(criteria) || isCode(criteria)),
    async extract(input) {
      // Compared with undefined so that an empty string still counts as given content and no file
      // is looked for.
      if (input.content !== undefined) return { text: input.content, modality: 'text' };
      const file = await fileInfo(input, maxFileBytes, t);
      const { path, name, ext } = file;
      const text = decodeUnlabelled(await readFile(path));
      // Bytes that do not decode to readable text are kept as a file without text, so the garbled
      // characters never become its text.
      if (isGarbled(text)) return storeOnly(file, 'text');
      const common = { title: stemOf(name), tool: 'text' };
      if (!CODE_EXTS.has(ext)) return { ...common, text, modality: 'text' };
      // Code is wrapped in a Markdown fence that names the extension as its language; plain text
      // is returned unchanged.
      return { ...common, text: ['```' + ext, text, '```'].join('\n'), modality: 'code' };
    },
  };
}

export function createVideoExtractor(_spec: JsonObject, { config, t }: SourceContext): Extractor {
  const { maxFileBytes } = config.knowledge.ingest;
  return {
    kind: 'extractor',
    type: 'video',
    match: matchFiles('video'),
    // Only the file's details are used; nothing is taken from the picture or the sound.
    extract: async (input) => storeOnly(await fileInfo(input, maxFileBytes, t), 'video'),
  };
}

/** The end of the chain: keeps what nobody can read. */
export function createStoreExtractor(_spec: JsonObject, { config, t }: SourceContext): Extractor {
  const { maxFileBytes } = config.knowledge.ingest;
  return {
    kind: 'extractor',
    type: 'store',
    // Accepts everything, so an extractor placed after this one would never get its turn.
    match: () => true,
    async extract(input) {
      // Here the path decides, unlike in the text extractor: given content is used only when there
      // is no path. With neither, the text is empty.
      if (!input.path) return { text: input.content ?? '', modality: 'text' };
      // The given name is preferred to the path for telling the modality, and `document` stands in
      // when none is recognised.
      return storeOnly(await fileInfo(input, maxFileBytes, t), modalityOf(input.name || input.path) || 'document');
    },
  };
}
