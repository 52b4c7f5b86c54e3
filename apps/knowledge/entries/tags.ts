/** The tags of a text in which commas separate them. */
export function normTags(typed: string): string[] {
  return typed.split(',').flatMap((tag) => tag.trim() || []);
}
