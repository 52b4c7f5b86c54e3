/**
 * Holds the wording of the knowledge base demo in English and Chinese, keyed by the language code
 * that the tour looks up with `os.lang`. The `prompt` of the current language is more than display
 * text: `tryKnowledgeDemo` hands it to the knowledge app as a draft. Keep both languages to the
 * same keys and the same three stages, because the tour tracks the current stage by number,
 * whatever the language.
 */
export const KNOWLEDGE_DEMO = {
  en: {
    title: 'Save knowledge. Ask questions. Find answers.',
    sub: 'Keep documents together, build on what you know, and get answers with sources.',
    prompt:
      'Introduce the capabilities of the VovazoRE knowledge base and save the introduction in the knowledge base.',
    cta: 'Try this request →',
    stages: [
      {
        title: 'Start with one request',
        text: 'Describe what you need and save the result to your knowledge base.',
      },
      { title: 'Keep it as a document', text: 'Find it in the library to read and build on later.' },
      { title: 'Ask again, with sources', text: 'A new conversation can retrieve saved material and cite it.' },
    ],
    videoLabel: 'Knowledge base demo: save, open a document, and cite it in a new chat',
    unavailable: 'Video unavailable. You can still try the knowledge base.',
  },
  'zh-CN': {
    title: '把资料存进知识库，随时提问找答案',
    sub: '文档集中保存，内容持续积累；提问时检索已有资料，回答附带出处。',
    prompt: '介绍一下知识库能做什么，并把介绍存进知识库。',
    cta: '用这句话试一试 →',
    stages: [
      { title: '一句话，开始积累', text: '说出需求，整理内容并存进知识库。' },
      { title: '一篇文档，留住知识', text: '在目录中找到它，随时阅读和补充。' },
      { title: '再问一次，有据可查', text: '新对话也能检索已有资料，带出处回答。' },
    ],
    videoLabel: '知识库实机操作：生成入库、打开文档、新对话引用',
    unavailable: '视频暂时无法播放，可直接试用知识库。',
  },
};
