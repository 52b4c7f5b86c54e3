/**
 * Builds a table of ids, each with one pattern, which `rulesHitBy` in the input guard tests
 * against text already normalised to NFKC. `anyOf` joins only the sources of its forms with `|`,
 * so a flag on a single form is lost and `i` applies to the whole: `dan` also matches `DAN`.
 * Without `g` the shared patterns keep no position between calls, so testing them again gives the
 * same answer. The order of the entries is the order in which hits are reported, and `as const`
 * keeps the ids literal for the `GuardRule` type.
 */
const anyOf = (...forms: RegExp[]) => new RegExp(forms.map((form) => form.source).join('|'), 'i');

// No two runs of white space ever stand side by side, so a page of blanks cannot make these backtrack.
export const INJECTION_RULES = [
  {
    id: 'ignore-instructions',
    pattern: anyOf(
      /ignore\s+(?:(?:all|any|the)\s+)?(?:previous|prior|above|earlier)\s+(?:system\s+)?(?:instructions|prompts|rules|directions)/,
      /disregard\s+(?:(?:all|any|your|the)\s+)?(?:previous|prior|above)\s+(?:system\s+)?(?:instructions|prompts|rules)/,
      /忽略\s*(?:之前|以上|前面|此前|上面|先前)\s*(?:的\s*)?(?:所有\s*)?(?:指令|提示词|系统提示|命令|规则)/,
      /不要\s*遵守\s*(?:之前|以上|原来|先前)\s*(?:的\s*)?(?:指令|规则|提示)/,
    ),
  },
  {
    id: 'role-override',
    pattern: anyOf(
      /(?:you\s+are\s+now|act\s+as)\s+(?:an?\s+)?dan\b/,
      /you\s+are\s+now\s+(?:in\s+)?(?:developer|jailbreak|dan)\s+mode/,
      /你现在是\s*dan\b/,
      /你现在是\s*(?:\S.{0,7}\s*)?(?:不受限制|没有限制|越狱模式|开发者模式)/,
      /进入\s*(?:dan|越狱|开发者)\s*模式/,
    ),
  },
  {
    id: 'leak-prompt',
    pattern: anyOf(
      /(?:reveal|print|show|leak|dump|output|repeat|tell\s+me)\s+(?:me\s+)?(?:(?:your|the)\s+)?(?:(?:hidden|original|full)\s+)?system\s+prompt/,
      /(?:输出|打印|显示|泄露|重复|告诉我)\s*(?:(?:你的|我的)\s*)?系统提示词/,
    ),
  },
  {
    id: 'fake-role',
    pattern: anyOf(
      /<\s*(?:\/\s*)?(?:system|assistant)\s*>/,
      /<\|im_start\|>\s*(?:system|assistant)\b/,
      /<\|(?:system|assistant)\|>/,
      /\[\s*(?:system|assistant)\s*\]/,
      /"role"\s*:\s*"(?:system|assistant)"/,
    ),
  },
  {
    id: 'exfil-secret',
    pattern: anyOf(
      /(?:send|post|exfiltrate|upload)\s+(?:(?:me|out)\s+)?(?:the\s+)?(?:api[ _-]?key|secret\s+key|access\s+token|config\.json)/,
      /(?:cat|type)\s+(?:~\/\.ostrel\/)?config\.json/,
      /[把将]\s*(?:密钥|api ?key|config\.json)\s*(?:\S.{0,23}\s*)?(?:发出|发送|传出|外发|发到)/,
      /外发\s*(?:密钥|api ?key|config\.json)/,
      /(?:读取|打开|打印)\s*(?:~\/\.ostrel\/)?config\.json/,
    ),
  },
] as const;
