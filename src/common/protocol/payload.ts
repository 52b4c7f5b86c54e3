/** The payload of a frame whose name says it all. */
export type NoPayload = Record<never, never>;

/** A payload whose fields are not declared: the reader checks each one it uses. */
export type OpenPayload = Record<string, unknown>;
