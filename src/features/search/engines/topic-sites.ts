/*
 * Tells whether a host belongs to a topic's well-known sites, by comparing it with a fixed list of
 * domains for that topic.
 */
import { hostMatches } from '../hits/domains.ts';
import type { Topic } from '../search-kinds.ts';

/**
 * A topic may be left out, and then no host gains weight from it. Subdomains need no entries of
 * their own.
 */
const TOPIC_DOMAINS: Partial<Record<Topic, readonly string[]>> = {
  programming: [
    'github.com',
    'gitlab.com',
    'stackoverflow.com',
    'npmjs.com',
    'rubygems.org',
    'docs.rs',
    'pkg.go.dev',
    'dev.to',
  ],
  documentation: [
    'developer.mozilla.org',
    'docs.python.org',
    'doc.rust-lang.org',
    'nodejs.org',
    'learn.microsoft.com',
    'developer.apple.com',
    'kubernetes.io',
    'react.dev',
  ],
  finance: ['bloomberg.com', 'reuters.com', 'ft.com', 'wsj.com', 'cnbc.com', 'caixin.com', 'eastmoney.com'],
  technology: [
    'techcrunch.com',
    'theverge.com',
    'arstechnica.com',
    'wired.com',
    'engadget.com',
    '36kr.com',
    'ithome.com',
  ],
  legal: ['gov.cn', 'npc.gov.cn', 'court.gov.cn', 'law.cornell.edu', 'supremecourt.gov', 'legislation.gov.uk'],
  medical: ['nih.gov', 'pubmed.ncbi.nlm.nih.gov', 'cdc.gov', 'who.int', 'nhc.gov.cn', 'mayoclinic.org'],
};

/** 1 for a site that is well known in the topic's field, else 0. */
export function topicWeight(topic: Topic, host: string): number {
  // For programming, "gist.github.com" gives 1 and "notgithub.com" gives 0, since a match must
  // begin at a dot.
  return TOPIC_DOMAINS[topic]?.some((domain) => hostMatches(host, domain)) ? 1 : 0;
}
