import type { EventFrame } from '../../../src/common/protocol/frames.ts';
import { askToEnd } from '../../../web/app-kit/ask-to-end.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { Text } from '../texts/texts.ts';

const SEEDS = {
  'zh-CN': ['极光与夜空', '极简留白雾感', '赛博霓虹都市', '森林晨雾', '暖色抽象光晕', '深海幽蓝', '暮色山脊剪影'],
  en: [
    'aurora over a night sky',
    'minimal misty whitespace',
    'cyber neon cityscape',
    'forest morning fog',
    'warm abstract glow',
    'deep ocean blue',
    'dusk mountain silhouette',
  ],
};

const prompts = {
  'zh-CN': (topic: string, stamp: number) => [
    `请为 VovazoRE 桌面生成一张自定义壁纸图片，主题/风格：「${topic}」。`,
    '必须按下列步骤执行，不要只给建议：',
    '1. 调用 llm action:"list"，在 capability 为 "image" 的模型中选出质量最好、最适合高质量桌面壁纸的一个（优先高分辨率、写实或设计感强的生图模型）。禁止用纯文本模型冒充生图。',
    `2. 用该模型调用 llm action:"image"：size 约 "1920x1080"，save_to 为 "~/.ostrel/web/wallpapers/gen-${stamp}.png"；画面无文字水印，适合全屏桌面。`,
    `3. 生成成功后立刻执行 ostrel 工具 command:"appearance set wallpaper image:~/.ostrel/web/wallpapers/gen-${stamp}.png"。`,
    '4. 最后用一两句话确认所用模型名与文件路径，勿长篇闲聊。',
  ],
  en: (topic: string, stamp: number) => [
    `Generate a custom desktop wallpaper for VovazoRE. Theme/style: "${topic}".`,
    'Follow these steps (do not only advise):',
    '1. Call llm action:"list" and pick the best capability:"image" model for a high-quality desktop wallpaper (prefer high-res, photoreal or strong design models). Never use a text-only model for image generation.',
    `2. Call llm action:"image" with that model, size about "1920x1080", save_to "~/.ostrel/web/wallpapers/gen-${stamp}.png"; no text watermarks; full-bleed desktop suitable.`,
    `3. Then run ostrel command:"appearance set wallpaper image:~/.ostrel/web/wallpapers/gen-${stamp}.png".`,
    '4. Briefly confirm the model name and file path; no long chatter.',
  ],
};

const isWallpaper = (path: string) => /wallpapers\//i.test(path);
const isImage = (path: string) => /\.(?:png|jpe?g|webp|gif)$/i.test(path);

/** Lets the agent paint wallpapers. Later wishes go into the same conversation, so that it knows the earlier ones. */
export function createPainter({ os }: Shell, t: Text) {
  let sid = '';

  return async function paint(wish: string): Promise<string | null> {
    const language = os.lang === 'en' ? 'en' : 'zh-CN';
    const seeds = SEEDS[language];
    const topic = wish.trim() || (seeds[Math.floor(Math.random() * seeds.length)] ?? '');
    const working = (tool = '') =>
      os.setStatus({ state: 'working', title: [t('wpGenWorking'), tool].filter(Boolean).join(' · ') });
    const onEvent = (event: EventFrame) => {
      if (event.e === 'tool_calls') working(event.calls[0]?.name ?? 'tool');
      else if (event.e === 'delta' || event.e === 'assistant') working();
    };
    working();
    try {
      const prompt = prompts[language](topic, Date.now()).join('\n');
      const result = await askToEnd(os, prompt, { onEvent, reportError: false, ...(sid && { sid }) });
      sid = result.sid;
      const made = [...result.files, ...result.tools.flatMap(({ file }) => file ?? [])].flatMap(
        ({ path }) => path ?? [],
      );
      return made.find(isWallpaper) ?? made.find(isImage) ?? null;
    } finally {
      os.setStatus(null);
    }
  };
}
