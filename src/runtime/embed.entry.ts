// What the package exports, for applications that build their own agent on this core. Loading it starts nothing.
export { listSessionSummaries } from '../agent/sessions/listing.ts';
export { readSessionMessages } from '../agent/sessions/readers.ts';
export { Session } from '../agent/sessions/session.ts';
export type { ToolContext } from '../agent/tools/context.ts';
export { ToolRegistry } from '../agent/tools/registry.ts';
export type { ToolResult } from '../agent/tools/result.ts';
export type { Tool } from '../agent/tools/tool.ts';
export type { Config } from '../common/config.ts';
export { CONTRACTS as KNOWLEDGE_CONTRACTS, validateProvider } from '../features/knowledge/contracts.ts';
export { createKnowledge, type KnowledgeKernel } from '../features/knowledge/kernel.ts';
export { DEFAULT_CONFIG } from '../platform/foundation/config/defaults.ts';
export { loadConfig } from '../platform/foundation/config/store.ts';
export { Logger, NullLogger } from '../platform/foundation/log/logger.ts';
export { ensurePaths, getPaths } from '../platform/foundation/paths.ts';
export { type AgentOptions, createAgent } from './create-agent.ts';
export type { AgentHarness } from './harness/contract.ts';
export { createHarness } from './harness/harness.ts';
export type { HarnessOptions } from './harness/options.ts';
