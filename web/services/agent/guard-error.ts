/** The error for a wrong call of the app API. It speaks both languages, as the app's author may not share the user's. */
export function guardErr(zh: string, en: string): Error {
  return new Error(`${zh} / ${en}`);
}
