import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { createToolContext } from '../../../agent/tools/context.ts';
import { runToolCall } from '../../../agent/tools/pipeline.ts';
import type { Config } from '../../../common/config.ts';
import { errorMessage, errorTrace } from '../../../common/errors.ts';
import { genId } from '../../../common/ids.ts';
import { isOneOf } from '../../../common/json.ts';
import type { MessageMeta } from '../../../common/message/record.ts';
import { MCP_TOOL_PREFIX } from '../../../features/mcp/server-tools.ts';
import { loadConfig } from '../../../platform/foundation/config/store.ts';
import { auditedConfirm } from '../../../platform/foundation/turn/approval-audit.ts';
import type { AgentHarness } from '../../../runtime/harness/contract.ts';
import { createHarness } from '../../../runtime/harness/harness.ts';
import { exitWhenDrained } from '../output.ts';
import type { Run } from '../run.ts';
import { plainText } from '../text/sanitize.ts';

const USAGE = `用法: ostrel tool <prompt|list|call> [选项]

  ostrel tool prompt  [-w <dir>] [-c <cfg>] [--channel cli|web]
  ostrel tool list    [--schemas] [-w <dir>] [-c <cfg>]
  ostrel tool call <name> [--args '<json>'] [--args-file <f>] [--raw] [-w <dir>] [-c <cfg>] [-y] [--channel cli|web]

`;

const VALUE_OPTIONS = ['-w', '-c', '--channel', '--args', '--args-file'] as const;
const SWITCHES = ['--schemas', '--raw', '-y'] as const;

type Options = Partial<Record<(typeof VALUE_OPTIONS)[number], string> & Record<(typeof SWITCHES)[number], true>>;

interface Outcome {
  text: string;
  isError?: boolean;
}

type Action = (harness: AgentHarness, options: Options, toolName: string) => Outcome | Promise<Outcome>;

const ACTIONS = new Map<string, Action>([
  ['prompt', showPrompt],
  ['list', listTools],
  ['call', runCall],
]);

/** Only these wait for the MCP servers, of which a broken one can take half a minute. */
const concernsMcp = (tool: string) => tool.startsWith(MCP_TOOL_PREFIX) || tool === 'mcp' || tool === 'ostrel';

/** Shows the prompt or the tools of a real session, or runs one tool call in it, without a model. For scripts. */
export async function runToolCli({ config, paths, logger }: Run, argv: string[]): Promise<never> {
  const { options, words } = parseWords(argv);
  const [actionName, toolName = '', stray] = words;
  const action = ACTIONS.get(actionName ?? '');
  if (!action) {
    process.stderr.write(USAGE);
    return exitWhenDrained(actionName && actionName !== '--help' ? 2 : 0);
  }

  const inWorkspace = ({ security, ...rest }: Config): Config => ({
    ...rest,
    security: { ...security, workspaceRoot: resolve(options['-w'] || security.workspaceRoot) },
  });
  const harness = createHarness({
    config: inWorkspace(options['-c'] ? loadConfig(options['-c']).config : config),
    configOverlay: inWorkspace,
    paths,
    logger,
    channel: options['--channel'] === 'web' ? 'web' : 'cli',
    transient: true,
  });

  let outcome: Outcome;
  try {
    if (actionName === 'list' || concernsMcp(toolName)) await harness.mcpReady();
    if (stray !== undefined) throw new Error(`unexpected word ${stray} (the arguments follow --args)`);
    outcome = await action(harness, options, toolName);
  } catch (error) {
    const wantsEnvelope = action === runCall && !options['--raw'];
    outcome = wantsEnvelope ? failure(toolName, errorMessage(error)) : { text: errorTrace(error), isError: true };
  }
  // The process would end before what the call wrote is indexed.
  await harness.knowledge?.flushWrites?.();
  // The session holds nothing, so a failure to save it loses nothing.
  await harness.saveState().catch(() => {});

  // A script gets the result to the byte; a person's terminal must not be steered by it.
  const text = process.stdout.isTTY ? plainText(outcome.text) : outcome.text;
  process.stdout.write(text.endsWith('\n') ? text : `${text}\n`);
  return exitWhenDrained(outcome.isError ? 1 : 0);
}

function parseWords(argv: string[]): { options: Options; words: string[] } {
  const options: Options = {};
  const words: string[] = [];
  const rest = argv.values();
  for (const word of rest) {
    if (isOneOf(VALUE_OPTIONS, word)) options[word] = rest.next().value;
    else if (isOneOf(SWITCHES, word)) options[word] = true;
    else words.push(word);
  }
  return { options, words };
}

function showPrompt(harness: AgentHarness): Outcome {
  return { text: [harness.buildSystemPrompt(), harness.buildEnvironmentContext()].filter(Boolean).join('\n\n') };
}

function listTools({ registry }: AgentHarness, options: Options): Outcome {
  const schemas = registry.schemas();
  const tools = options['--schemas'] ? schemas : schemas.map((schema) => ({ type: 'function', function: schema }));
  return { text: JSON.stringify(tools, null, 2) };
}

async function runCall(harness: AgentHarness, options: Options, name: string): Promise<Outcome> {
  if (!name) return failure('', 'missing tool name');
  let args: unknown;
  try {
    const file = options['--args-file'];
    args = JSON.parse(file ? readFileSync(file, 'utf8') : options['--args'] || '{}');
  } catch (error) {
    return failure(name, `invalid --args JSON: ${errorMessage(error)}`);
  }

  const { security, logger, llm, i18n, session } = harness;
  const allow = options['-y'] ?? false;
  const parties = { sessionId: session.id, channel: 'toolcli', principal: 'user' };
  const ctx = createToolContext({
    security,
    logger,
    llm,
    i18n,
    getConfig: () => harness.config,
    getPaths: () => harness.paths,
    sessionId: session.id,
    channel: session.channel,
    confirm: (text) =>
      auditedConfirm(logger, { ...parties, text, reason: allow ? 'flag-allow' : 'unattended-deny' }, () => allow),
  });

  const { content, meta } = await runToolCall({ id: genId('tool'), name, arguments: args }, harness.registry, ctx);
  return options['--raw'] ? { text: content, isError: meta.isError } : envelope(name, content, meta);
}

function envelope(name: string, content: string, { isError = false, file, plan }: Partial<MessageMeta>): Outcome {
  const meta = { file: file ?? null, plan: plan ?? null };
  return { text: JSON.stringify({ name, isError, content, meta }, null, 2), isError };
}

const failure = (name: string, content: string) => envelope(name, content, { isError: true });
