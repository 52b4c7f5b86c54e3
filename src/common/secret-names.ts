const SECRET_NAME = /secret|token|passw(?:or)?d|api[_-]?key|authorization|cookie|credential|private[_-]?key/i;

/** Whether a member's name says that it holds a credential. What is sealed on disk, redacted and typed unseen follows it. */
export function isSecretName(name: string): boolean {
  return SECRET_NAME.test(name);
}
