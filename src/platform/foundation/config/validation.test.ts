import { afterEach, expect, test, vi } from 'vitest';
import { deepMerge, type JsonObject } from '../../../common/json.ts';
import type { Translate } from '../i18n/i18n.ts';
import * as sandbox from '../sandbox-mode.ts';
import { DEFAULT_CONFIG, withDefaults } from './defaults.ts';
import { resolveMcpTransport } from './mcp-transport.ts';
import { startupIssues, validateConfig, webStartMode } from './validation.ts';

/**
 * For example, config.errors.providerMissingApiKey with the name p becomes 'providerMissingApiKey
 * p'.
 */
const t: Translate = (key, ...[vars]) => [key.replace('config.errors.', ''), ...Object.values(vars ?? {})].join(' ');
/**
 * An anthropic provider needs no base address, so a key alone makes this one complete.
 */
const llm = { defaultModel: 'p/m', providers: { p: { type: 'anthropic', apiKey: 'k' } } };
const ready = (overrides: JsonObject = {}) => withDefaults(deepMerge({ llm }, overrides));

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
});

test('the defaults lack only a model', () => {
  expect(validateConfig(DEFAULT_CONFIG, t)).toEqual(['noDefaultModel', 'noProviders']);
  const configs = [DEFAULT_CONFIG, ready(), ready({ security: { approval: 'maybe' } })];
  // The arrow function matters: given to map directly, webStartMode would receive the index as its
  // translator.
  expect(configs.map((config) => webStartMode(config))).toEqual(['setup', 'ready', 'blocked']);
});

// A name without a slash ends the check before any provider is looked up, and 'constructor' must
// not match an inherited property. Null wipes out the provider's type as well as its key, so the
// base address is missed too. The incomplete spare is ignored because the default model does not
// use it.
test.each<[JsonObject, string[]]>([
  [{ defaultModel: 'kessam' }, ['defaultModelFormat kessam']],
  [{ defaultModel: 'constructor/m' }, ['defaultProviderMissing constructor']],
  [{ providers: { p: null } }, ['providerMissingApiKey p', 'providerMissingBaseURL p']],
  [{ providers: { spare: {} } }, []],
])('at start, llm %j gives %j', (overrides, issues) => {
  expect(startupIssues(ready({ llm: overrides }), t)).toEqual(issues);
});

// Issues come in the order of the validator's sections, not of the override: asr precedes
// web.market. Some values pass on purpose: a pin with a trailing space still matches p/m, a
// numeric text serves as font scale, and server e needs no transport beside its address. A chunk
// of 300 is accepted only where the upload limit is raised to 500.
test.each<[JsonObject, string[]]>([
  [
    { llm: { modelApis: { a: 'x' }, providers: { q: 1 } } },
    ['modelApisInvalid', 'providerMissingBaseURL q', 'providerMissingApiKey q'],
  ],
  [{ llm: { defaultModel: 'gone/m' } }, ['defaultProviderMissing gone']],
  [{ security: { modelPin: 'p/m ', confirmTimeoutSec: 0 } }, ['nameListInvalid security.confirmTimeoutSec (1-3600)']],
  [{ security: { modelPin: 'p/n', denyRead: [1] } }, ['nameListInvalid security.denyRead', 'modelPinMismatch p/n p/m']],
  [{ agent: { subagent: { maxDepth: 0 } }, ui: { language: '' } }, ['agentSubagentLimitInvalid maxDepth']],
  [{ web: { uploadChunkMb: 300, maxUploadMb: 500, appearance: { fontScale: '1.2', theme: '' } } }, []],
  [
    { web: { uploadChunkMb: 300, appearance: { fontScale: 'big' } } },
    ['webFontScaleInvalid fontScale', 'webUploadChunkInvalid uploadChunkMb'],
  ],
  [
    { web: { market: null }, asr: { hotkey: 5 } },
    ['asrFieldInvalid hotkey', 'asrHotkeyInvalid hotkey', 'webMarketInvalid market'],
  ],
  [{ runtime: { env: { A: [], B: {}, C: null } } }, ['runtimeEnvValueInvalid env']],
  [
    { plugins: { a: 1, b: { askTimeoutSec: '5', approval: 'auto' } } },
    ['pluginEntryInvalid a', 'pluginApprovalInvalid b'],
  ],
  [
    { mcp: { servers: { a: [], b: { transport: 'ws' }, c: {}, d: { transport: 'sse' }, e: { url: 'http://h' } } } },
    ['mcpServerInvalid a', 'mcpTransportInvalid b', 'mcpMissingCommand c', 'mcpMissingUrl d'],
  ],
  [
    { knowledge: { chunkOverlap: 0.5, providers: { retrievers: [{ type: 'x' }] } } },
    [
      'knowledgeFieldInvalid chunkOverlap',
      'knowledgeProviderTypeInvalid providers.retrievers[0] x bm25|vector|mcp|http',
    ],
  ],
  [
    { knowledge: { plugins: { enabled: true }, connectors: [{ type: 'x', argv: [] }], extractors: {} } },
    ['connectors[0].argv', 'connectors[0].kb', 'extractors'].map((where) => `knowledgeProviderInvalid ${where}`),
  ],
])('%j gives %j', (overrides, issues) => {
  expect(validateConfig(ready(overrides), t)).toEqual(issues);
});

test.runIf(process.platform === 'linux')('bubblewrap must run when the environment or the file asks for it', () => {
  // The probe is replaced, so the outcome does not depend on whether the machine has a working
  // bubblewrap.
  vi.spyOn(sandbox, 'bubblewrapUsable').mockReturnValue({ ok: false, reason: 'denied' });
  const issuesWith = (mode: string) => startupIssues(ready({ security: { sandbox: mode } }), t);
  expect([issuesWith('container'), issuesWith('bwrap')]).toEqual([[], ['bwrapUnusable denied']]);
  // The variable overrules the file's mode, and neither its case nor the space around it matters.
  vi.stubEnv('OSTREL_SANDBOX', ' BWRAP');
  expect(issuesWith('container')).toEqual(['bwrapUnusable denied']);
  // An unknown mode in the file is reported even while the variable asks for bubblewrap, and the
  // probe's failure is then not listed.
  expect(issuesWith('docker')).toEqual(['nameListInvalid security.sandbox (container | bwrap)']);
});

// A path segment equal to sse, in either case, selects that transport; the host, the query and a
// longer segment such as sses do not. An address that cannot be parsed is still searched, and an
// explicit transport wins over the path.
test.each([
  [undefined, 'stdio'],
  [{ url: 'http://h/SSE/x' }, 'sse'],
  [{ url: 'http://sse/sses?a=/sse' }, 'http'],
  [{ url: 'no address/sse' }, 'sse'],
  [{ url: 'http://h/sse', transport: 'http' }, 'http'],
])('the server %j speaks %s', (definition, transport) => {
  expect(resolveMcpTransport(definition)).toBe(transport);
});
