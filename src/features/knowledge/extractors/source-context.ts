import type { Config } from '../../../common/config.ts';
import type { JsonObject } from '../../../common/json.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import type { LLMClient } from '../../../platform/llm/client.ts';
import type { FetchContext } from '../../../platform/net/fetch-target.ts';
import type { SecurityPolicy } from '../../../platform/security/security-policy.ts';
import type { CommandRunner } from './run-command.ts';

export interface McpCaller {
  callTool(server: string, tool: string, args: JsonObject): Promise<unknown>;
}

/** What extractors and connectors read of a base's provider context. */
export interface SourceContext {
  config: Config;
  t: Translate;
  logger?: Logger;
  llm?: Partial<Pick<LLMClient, 'gather' | 'transcribe'>> | null;
  security?: SecurityPolicy | null;
  getMcp?: () => McpCaller | null | undefined;
  /** In place of the runner that starts document converters. */
  runCommand?: CommandRunner;
  /** In place of the network. */
  fetchImpl?: FetchContext['fetchImpl'];
}
