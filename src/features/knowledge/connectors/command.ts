/*
 * Lists and fetches by running two declared command lines, both required. Each call fills the
 * cursor or id into a template, runs it and reads what was printed, which the checks shared with
 * other connectors then turn into pages and items.
 */
import { asRecord, type JsonObject, parseJson } from '../../../common/json.ts';
import type { Connector } from '../contracts.ts';
import { fillAll } from '../extractors/placeholders.ts';
import { declaredArgv, declaredOptions, runDeclared } from '../extractors/run-command.ts';
import type { SourceContext } from '../extractors/source-context.ts';
import { readFetched, readListing } from './listing.ts';

/** A local program that prints pages and items as JSON. */
export function createCommandConnector(spec: JsonObject, { config, t }: SourceContext): Connector {
  const [listArgv, fetchArgv] = [declaredArgv(spec.argv), declaredArgv(spec.fetchArgv)];
  if (listArgv.length === 0 || fetchArgv.length === 0)
    throw new Error('connector.command: argv and fetchArgv are required');
  const options = declaredOptions(spec, config.knowledge.ingest.commandTimeoutMs);

  function run(template: string[], values: Record<string, string>): Promise<string> {
    // Filled argument by argument, so a value with spaces, such as the id `my page`, stays one
    // argument.
    const argv = template.map((arg) => fillAll(arg, values));
    return runDeclared('connector.command', argv, options);
  }

  return {
    kind: 'connector',
    type: 'command',
    async list({ cursor }) {
      const page: unknown = JSON.parse(await run(listArgv, { cursor: cursor ?? '' }));
      // A bare array carries no `nextCursor`, so the listing ends with that page.
      return readListing(Array.isArray(page) ? { items: page } : asRecord(page), t);
    },
    async fetch(id) {
      const output = await run(fetchArgv, { id });
      // Output that names no `content`, `path` or `url` is itself taken as the content.
      return readFetched(asRecord(parseJson(output))) ?? { content: output };
    },
  };
}
