const RULES: [RegExp, string][] = [
  [/\bBearer\s+[^\s"',;]+/gi, 'Bearer [REDACTED]'],
  // Some keys go on in parts that hyphens divide.
  [/\b(?:sk|pk|ghp|github_pat)(?:-[\w-]{16,}|\w{16,})\b/g, '[REDACTED]'],
  [/((?:api[_-]?key|access[_-]?token|refresh[_-]?token|password|secret)\s*[=:]\s*)[^\s,;]+/gi, '$1[REDACTED]'],
  [/\/(?:Users|home)\/[^/\s]+|[a-z]:\\Users\\[^\\\s]+/gi, '[HOME]'],
];

/** Takes out what looks like a secret or names the user, in case it was pasted into a report. */
export function redactFeedback(text: string): string {
  return RULES.reduce((redacted, [pattern, replacement]) => redacted.replace(pattern, replacement), text);
}
