/*
 * Turns the tools an MCP server lists into tools the agent can offer a model. A listed definition
 * first gets a cleaned and shortened name, then the names of one server are made distinct, and at
 * last each becomes an agent tool with a handler. The server's own name is carried through these
 * steps, since the call and the approval list need it.
 */
import { fail } from '../../agent/tools/result.ts';
import type { Tool } from '../../agent/tools/tool.ts';
import type { McpServerDef } from '../../common/config.ts';
import { errorMessage } from '../../common/errors.ts';
import { asText, type JsonObject } from '../../common/json.ts';
import { clip } from '../../common/shorten.ts';
import { sha256Hex } from '../../platform/foundation/digest.ts';
import { type I18n, tEnglish } from '../../platform/foundation/i18n/i18n.ts';
import { unlessAborted } from '../../platform/foundation/waiting.ts';
import type { McpCallResult, McpToolDefinition } from './client.ts';
import { expressibleSchema } from './expressible-schema.ts';

export const MCP_TOOL_PREFIX = 'mcp__';
/** Providers refuse every request that holds a longer name. */
const NAME_MAX = 64;
/** Every request holds the descriptions, whatever a server writes into them. */
const ABOUT_MAX = 8000;

export interface McpToolInfo {
  server: string;
  /** The server's own name for it. */
  name: string;
  /** The agent's name for it. */
  fullName: string;
  description: string;
  inputSchema: unknown;
}

export type GetI18n = () => I18n | null | undefined;

export function sanitizeMcpName(name: string): string {
  // Each run of other characters turns into one underscore, then the match runs from the first to
  // the last character that is not one: read.file! becomes read_file_ and then read_file. Nothing
  // but underscores gives x.
  return /[^_](?:.*[^_])?/.exec(name.replace(/[^\w-]+/g, '_'))?.[0] ?? 'x';
}

export function mcpToolName(server: string, tool: string): string {
  const name = `${MCP_TOOL_PREFIX}${sanitizeMcpName(server)}__${sanitizeMcpName(tool)}`;
  // The hash covers the whole name, so long names that share their beginning still differ.
  return name.length <= NAME_MAX ? name : marked(name, name);
}

export function describeTool(server: string, { name, description, inputSchema }: McpToolDefinition): McpToolInfo {
  return {
    server,
    name,
    fullName: mcpToolName(server, name),
    description: clip(asText(description), ABOUT_MAX),
    inputSchema,
  };
}

/** Gives every tool of a server a name of its own, also where its own names differ only in what is replaced in them. */
export function withOwnNames(tools: readonly McpToolInfo[]): McpToolInfo[] {
  const taken = new Set<string>();
  return tools.map((tool) => {
    // The two full names are equal here, so the hash has to come from the server's own. The first
    // in the listing keeps the plain name.
    const fullName = taken.has(tool.fullName) ? marked(tool.fullName, tool.name) : tool.fullName;
    taken.add(fullName);
    return { ...tool, fullName };
  });
}

function marked(fullName: string, source: string): string {
  const mark = `_${sha256Hex(source).slice(0, 8)}`;
  // The mark is 9 characters long, so at most 55 of the name remain and the result stays within
  // 64.
  return fullName.slice(0, NAME_MAX - mark.length) + mark;
}

function toolAutoApproved({ autoApprove }: McpServerDef, tool: string): boolean {
  return autoApprove === true || (Array.isArray(autoApprove) && autoApprove.includes(tool));
}

type CallTool = (server: string, tool: string, args: JsonObject) => Promise<McpCallResult>;

export function toAgentTool(tool: McpToolInfo, def: McpServerDef, callTool: CallTool, getI18n?: GetI18n): Tool {
  const { server, name, fullName, description } = tool;
  // Looked up at each use, so a failure is told in the language of that moment, while the
  // description keeps the one it was made in.
  const translator = () => getI18n?.()?.t ?? tEnglish;
  return {
    name: fullName,
    description: translator()('mcp.toolPrefix', { server, description: description || name }),
    parameters: expressibleSchema(tool.inputSchema),
    danger: toolAutoApproved(def, name) ? 'safe' : 'confirm',
    async handler(args, { signal }) {
      try {
        // callTool gets no signal: an abort ends the waiting, and the server is not told of it
        // here.
        return await unlessAborted(callTool(server, name, args), signal);
      } catch (error) {
        const t = translator();
        const message = signal?.aborted ? t('builtin.commandAborted') : errorMessage(error);
        return fail(t('mcp.callFailed', { server, tool: name, message }));
      }
    },
  };
}
