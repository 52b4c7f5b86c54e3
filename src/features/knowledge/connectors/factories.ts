/*
 * Maps the type name of a connector to the function that builds it from its declaration and the
 * source context.
 */
import type { JsonObject } from '../../../common/json.ts';
import type { Connector } from '../contracts.ts';
import type { SourceContext } from '../extractors/source-context.ts';
import { createCommandConnector } from './command.ts';
import { createDirConnector } from './folder.ts';
import { createHttpConnector } from './http.ts';
import { createMcpConnector } from './mcp.ts';

/**
 * `satisfies` checks each factory's signature but keeps the exact keys in the type.
 */
export const CONNECTOR_FACTORIES = {
  dir: createDirConnector,
  mcp: createMcpConnector,
  command: createCommandConnector,
  http: createHttpConnector,
} satisfies Record<string, (spec: JsonObject, ctx: SourceContext) => Connector>;
