/** Runs a step whose failure changes nothing for the caller, who says why. */
export async function bestEffort<T>(step: () => T | Promise<T>): Promise<T | undefined> {
  try {
    return await step();
  } catch {
    return undefined;
  }
}
