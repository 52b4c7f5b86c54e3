/** A reply of the market, unless it tells of a failure. */
export function answered<Reply extends { error?: string | undefined }>(
  reply: Reply,
): Extract<Reply, { error?: undefined }> {
  if (reply.error) throw new Error(reply.error);
  return reply as Extract<Reply, { error?: undefined }>;
}
