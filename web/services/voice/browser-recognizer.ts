import { t } from '../../core/i18n/translate.ts';
import type { Recognizer, RecognizerEvents } from './recognizer.ts';

/** As much of the browser's recogniser as is used here; the DOM's types do not have it. */
interface SpeechRecognition {
  continuous: boolean;
  interimResults: boolean;
  lang: string;
  onresult: ((event: { resultIndex: number; results: SpeechRecognitionResultList }) => void) | null;
  onerror: ((event: { error: string }) => void) | null;
  onend: (() => void) | null;
  start(): void;
  stop(): void;
  abort(): void;
}

type Engine = new () => SpeechRecognition;

const REGIONS = new Map(Object.entries({ zh: 'zh-CN', en: 'en-US', ja: 'ja-JP', ko: 'ko-KR' }));

export function browserEngine(): Engine | undefined {
  const page = globalThis as { SpeechRecognition?: Engine; webkitSpeechRecognition?: Engine };
  return page.SpeechRecognition ?? page.webkitSpeechRecognition;
}

function browserAsrLang(hint: string): string {
  return REGIONS.get(hint.trim().toLowerCase()) ?? hint.trim();
}

export function createBrowserRecognizer(Engine: Engine, language: string, events: RecognizerEvents): Recognizer {
  const recognition = Object.assign(new Engine(), { continuous: true, interimResults: true });
  const lang = browserAsrLang(language);
  if (lang) recognition.lang = lang;
  /** The browser knows no pause, so the recogniser is stopped for one, and that end is not the session's. */
  let state: 'running' | 'paused' | 'resuming' = 'running';

  recognition.onresult = ({ resultIndex, results }) => {
    if (state !== 'running') return;
    let interim = '';
    for (const result of Array.from(results).slice(resultIndex)) {
      const text = result[0]?.transcript ?? '';
      if (result.isFinal) events.final({ text });
      else interim += text;
    }
    events.partial({ text: interim });
  };

  recognition.onerror = ({ error }) => {
    // The end follows these two, and is all that there is to say.
    if (error === 'aborted' || error === 'no-speech') return;
    const denied = error === 'not-allowed' || error === 'service-not-allowed';
    events.onStopped(t(denied ? 'voiceMicDenied' : 'voiceError', { error }));
  };

  recognition.onend = () => {
    if (state === 'running') events.onStopped();
    else if (state === 'resuming') resume();
  };

  function resume(): void {
    try {
      recognition.start();
      state = 'running';
    } catch {
      // It has not finished stopping yet, and is started when it has.
      state = 'resuming';
    }
  }

  return {
    async start() {
      if (state === 'running') recognition.start();
      return true;
    },
    pause() {
      state = 'paused';
      recognition.stop();
    },
    resume,
    finish: () => (state === 'running' ? recognition.stop() : events.onStopped()),
    dispose() {
      recognition.onresult = recognition.onerror = recognition.onend = null;
      recognition.abort();
    },
  };
}
