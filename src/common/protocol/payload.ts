/** The payload of a frame whose name says it all. */
export type NoPayload = Record<never, never>;
