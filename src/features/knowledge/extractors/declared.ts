// The extractors that a user declares in `knowledge.extractors`: a program, or a tool of an MCP server.
import { basename } from 'node:path';
import { asList, asRecord, asText, asTexts, isRecord, type JsonObject } from '../../../common/json.ts';
import type { Extractor, MatchCriteria } from '../contracts.ts';
import { modalityOf, stemOf } from './file-types.ts';
import { callMcpTool, jsonPath } from './mcp-result.ts';
import { fillArguments, fillOnce } from './placeholders.ts';
import { commandSandbox, declaredArgv, declaredOptions, runDeclared } from './run-command.ts';
import type { SourceContext } from './source-context.ts';

/**
 * One matching criterion is enough, and a spec that gives none matches nothing.
 */
export function matchSpec(spec: JsonObject): (criteria: MatchCriteria) => boolean {
  const wanted = asRecord(spec.match);
  // `.PDF` in the settings becomes `pdf`. The extension of the file is compared as it comes, so
  // callers must pass it in lower case without the dot.
  const exts = asTexts(wanted.ext).map((ext) => ext.toLowerCase().replace(/^\./, ''));
  const mimes = asList(wanted.mime).map(asText);
  const modalities = asTexts(wanted.modality);
  // A MIME type matches by its beginning, so `image/` covers `image/png`.
  return ({ ext = '', mime = '', modality = '' }) =>
    exts.includes(ext) || mimes.some((prefix) => mime.startsWith(prefix)) || modalities.includes(modality);
}

export function createCommandExtractor(spec: JsonObject, ctx: SourceContext): Extractor {
  const template = declaredArgv(spec.argv);
  // Thrown when the extractor is created, before any file reaches it.
  if (template.length === 0) throw new Error('extractor.command: argv is required');
  const options = declaredOptions(spec, ctx.config.knowledge.ingest.commandTimeoutMs);
  return {
    kind: 'extractor',
    type: 'command',
    match: matchSpec(spec),
    async extract({ path, name }) {
      if (!path) throw new Error('extractor.command: file input required');
      // Each argument is filled separately, so a path with spaces remains one argument.
      const argv = template.map((arg) => fillOnce(arg, { path }));
      const stdout = await runDeclared('extractor.command', argv, { ...options, sandbox: commandSandbox(ctx) });
      // With `json`, the program must supply the title itself, and output that doesn't parse makes
      // the extraction fail. Plain output takes its title from the file's name.
      const output =
        spec.output === 'json' ? asRecord(JSON.parse(stdout)) : { text: stdout, title: stemOf(name || path) };
      return {
        text: asText(output.text),
        title: asText(output.title),
        modality: modalityOf(name || path) || 'document',
        attachments: [{ name: basename(path), path }],
      };
    },
  };
}

export function createMcpExtractor(spec: JsonObject, ctx: SourceContext): Extractor {
  const [server, tool] = [asText(spec.server), asText(spec.tool)];
  if (!server || !tool) throw new Error('extractor.mcp: server and tool are required');
  // Without declared arguments, the tool receives the path alone, under the name `path`.
  const template = isRecord(spec.args) ? spec.args : { path: '{path}' };
  const map = asRecord(spec.map);
  return {
    kind: 'extractor',
    type: 'mcp',
    match: matchSpec(spec),
    async extract({ path = '', url = '', name }) {
      const args = fillArguments(template, (text) => fillOnce(text, { path, url }));
      const { text, json } = await callMcpTool(ctx, server, tool, args);
      // A result without JSON is read as an empty object.
      const read = (expr: unknown) => asText(jsonPath(json ?? {}, asText(expr)));
      // Once `map.text` is declared it decides alone: if it finds nothing, the tool's plain text
      // isn't used instead. The title does fall back, to the file's name and then to the URL.
      return {
        text: map.text ? read(map.text) : text,
        title: read(map.title) || stemOf(name || path) || url,
        modality: modalityOf(name || path) || (url ? 'url' : 'document'),
        attachments: path ? [{ name: basename(path), path }] : [],
      };
    },
  };
}
