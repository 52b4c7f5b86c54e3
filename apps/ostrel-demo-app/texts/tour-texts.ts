/**
 * Holds the wording of the tour and of its “How it works” page in English and Chinese, along with
 * the requests that the scenes offer. `TourTexts` ties the two languages to one shape, and
 * `SceneKind` keys the titles, descriptions and requests of each scene as well as the tour's swap
 * counters. The tour reads `TOUR_L[os.lang]` in a computed value, from which it also takes the
 * titles of its title bar buttons. A new scene kind therefore needs texts in both languages and a
 * counter in the tour.
 */
export type SceneKind = 'life' | 'work' | 'create';

/** `label` is on the button, and `prompt` goes into the chat's composer. */
export interface Request {
  /**
   * Kept short, because it names the request without showing all of it.
   */
  label: string;
  /**
   * Written as the user's own message. It has to make sense alone, since the chat gets no other
   * context from the tour than this draft.
   */
  prompt: string;
}

/**
 * One column of the “How it works” page: a small line above the title, the title, an introduction
 * and a list of points.
 */
interface LabColumn {
  /**
   * An identifier that is not translated. Both languages use `scenes` and `privacy`, so code can
   * recognise a column without looking at its words.
   */
  key: string;
  kicker: string;
  title: string;
  lead: string;
  /**
   * Each point is a pair, heading first and explanation second. The order within the pair is all
   * that tells them apart, as both are strings.
   */
  items: readonly (readonly [heading: string, text: string])[];
}

/**
 * The fields follow the tour from top to bottom: title bar, welcome, scenes, last step,
 * navigation, then the “How it works” page. `steps` is a tuple of exactly four names, for the step
 * numbers 0 to 3. A fifth step would need a change to that tuple, to both languages and to
 * `LAST_STEP` in the tour.
 */
interface TourTexts {
  /**
   * The title of the title bar button that opens the “How it works” page. It is set again when the
   * language changes.
   */
  titleLab: string;
  /**
   * The title of the button that opens an empty chat and closes the tour, so it should name both
   * effects.
   */
  titleSkip: string;
  /**
   * The headline comes in two parts. Any space between them belongs to the text: the English first
   * part ends in one, while the Chinese first part ends in a full-width comma and needs none.
   */
  heroTitleA: string;
  heroTitleB: string;
  heroSub: string;
  heroStart: string;
  heroSkip: string;
  scenesTitle: string;
  scenesSub: string;
  sceneTitles: Record<SceneKind, string>;
  sceneDescs: Record<SceneKind, string>;
  /**
   * The tuple type demands at least one request for each kind, so the first can be read without a
   * check for undefined. An empty list fails to compile. There are three for each kind now, but
   * the type allows any larger number.
   */
  sceneChips: Record<SceneKind, readonly [Request, ...Request[]]>;
  /**
   * Asks for another request of the same kind. The tour counts these in `swaps`, separately for
   * life, work and create.
   */
  swap: string;
  /**
   * This promise rests on requests being handed to the chat as a draft. It would turn false if a
   * prompt were sent at once.
   */
  scenesFoot: string;
  finalTitle: string;
  finalSub: string;
  finalCta: string;
  remote: string;
  remoteSub: string;
  contact: string;
  contactSub: string;
  labEntry: string;
  labEntrySub: string;
  finalFoot: string;
  /** The steps' names. */
  steps: readonly [string, string, string, string];
  previous: string;
  next: string;
  /**
   * Two labels are needed because the way back differs. The “How it works” page returns to the
   * tour, while a panel returns to whichever of the two it was opened from.
   */
  backTour: string;
  backLab: string;
  labTitle: string;
  labSub: string;
  /**
   * The list is shown data as well as a statement about privacy, so a change in what the program
   * stores or sends calls for a change of wording here, in both languages.
   */
  labColumns: readonly LabColumn[];
  /**
   * `advice` and `credits` name two of the panels, and their wording repeats that of the tabs in
   * the panel texts. Change both places together.
   */
  advice: string;
  credits: string;
}

/**
 * Prompts that produce a file name it, such as `dinners.md` or `harbour.svg`, so the result can be
 * found again. The prompt about minutes carries its rough notes after a blank line (`\n\n`), which
 * sets them apart from the instruction and lets it work without an attachment.
 */
const en: TourTexts = {
  titleLab: 'How it works',
  titleSkip: 'Skip the tour and start chatting',
  heroTitleA: 'An agent that ',
  heroTitleB: 'gets things done',
  heroSub: 'Say what you need. VovazoRE works with your files, the web and your apps, and shows you what it did.',
  heroStart: 'Take the tour',
  heroSkip: 'Start chatting',

  scenesTitle: 'What will you start with?',
  scenesSub: 'Each button puts a request into the chat. Read it, change it, then send it.',
  sceneTitles: { life: 'Life', work: 'Work', create: 'Create' },
  sceneDescs: {
    life: 'Plans, lists and reminders, ready to use.',
    work: 'From loose notes to something you can send.',
    create: 'Describe it, and see it in a minute.',
  },
  sceneChips: {
    life: [
      {
        label: 'A week of dinners',
        prompt:
          'Plan seven simple dinners for two people, 30 minutes each, with no dish twice. Save the plan and a shopping list sorted by shop section as dinners.md, and show me the file.',
      },
      {
        label: 'A question every morning',
        prompt:
          'Every morning at 8, send me a notification with one short question that helps me decide what matters today. Set this up as a scheduled task, and give me the first question right now.',
      },
      {
        label: 'A weekend away',
        prompt:
          'Plan a relaxed weekend trip for me. First ask me where I live, what I enjoy and what I want to spend. Then write the plan, hour by hour and with a packing list, to weekend.md and show it to me.',
      },
    ],
    work: [
      {
        label: 'Rough notes into minutes',
        prompt:
          'Turn these notes into clear minutes with decisions and a table of tasks (who, what, until when), save them as minutes.md and show me the file:\n\nmon call. anna, ben, li. launch moves to 12 may bc of translations. li does those by 30 apr. ben: price page not ready, wants 2 options, friday. budget ok. anna tells sales. next call thu 10h',
      },
      {
        label: 'A table, explained',
        prompt:
          'Make a small table of made-up monthly sales for three shops over one year and save it as sales.csv. Then tell me in three sentences what stands out, and show it as a chart.',
      },
      {
        label: 'A difficult email',
        prompt:
          'I have to tell a customer that their order will be two weeks late. Write the email in three versions: warm, brief and formal. Then tell me which one you would send, and why.',
      },
    ],
    create: [
      {
        label: 'A memory game',
        prompt:
          'Build me an app for this desktop: a memory game with 16 cards, a timer and my best time. Make it look good in light and dark, then open it.',
      },
      {
        label: 'A page for a small café',
        prompt:
          'Design a one-page website for a small café called "Second Cup": opening hours, a short menu and how to get there. Put everything into one file, cafe.html, without outside pictures or fonts, and show it to me.',
      },
      {
        label: 'A quiet harbour, drawn',
        prompt:
          'Draw a quiet harbour at sunrise as an SVG picture: layered hills, three boats and their reflections, in soft colours. Save it as harbour.svg and show it to me.',
      },
    ],
  },
  swap: 'Another',
  scenesFoot: 'Nothing is sent before you press Enter.',

  finalTitle: 'Over to you',
  finalSub: 'Ask in your own words. If something is unclear, the agent asks back.',
  finalCta: 'Start the first chat',
  remote: 'From your phone',
  remoteSub: 'Connect a chat platform',
  contact: 'Contact',
  contactSub: 'Questions and ideas',
  labEntry: 'How it works',
  labEntrySub: 'Scenes and privacy',
  finalFoot: 'You find this tour on the desktop whenever you like.',
  steps: ['Welcome', 'Knowledge', 'Scenes', 'Start'],
  previous: 'Previous step',
  next: 'Next step',

  backTour: 'Back to the tour',
  backLab: 'Back to “How it works”',
  labTitle: 'How it works',
  labSub: 'What the agent can reach, and what stays with you.',
  labColumns: [
    {
      key: 'scenes',
      kicker: 'One agent',
      title: 'At work in many places',
      lead: 'You talk to the same agent everywhere. It keeps what you tell it, and uses it in the next task.',
      items: [
        ['Files', 'It reads, writes and searches your workspace, and shows you each file that it makes.'],
        ['The web', 'It searches, reads pages, and works in a browser that you can watch.'],
        ['Knowledge', 'It saves documents in your knowledge bases, finds them again, and names its sources.'],
        ['Memory', 'What it should remember is plain text that you can read and change.'],
        ['Schedule', 'It can work at set times, or when something happens.'],
        ['Chat platforms', 'Once you have connected one, you reach it from your phone.'],
        ['Apps', 'It builds small apps for this desktop, just for you.'],
      ],
    },
    {
      key: 'privacy',
      kicker: 'Your data',
      title: 'Yours to control',
      lead: 'The program runs on your computer and keeps its data there. This is what leaves it, and when.',
      items: [
        ['On your computer', 'Conversations, memory, knowledge bases and apps are files in your home folder.'],
        ['To the model', 'Your messages, and what the agent reads for them, go to the model provider that you chose.'],
        ['To the web', 'Searches and pages that the agent opens are seen by those sites, as with any browser.'],
        ['You decide', 'Commands that change something wait for your approval, unless you have allowed them for good.'],
        [
          'Kept apart',
          'The agent’s tools don’t open files that usually hold keys. A command that you allow still can.',
        ],
      ],
    },
  ],
  advice: 'Tips for building apps',
  credits: 'Open-source credits',
};

/**
 * The requests stand in the same order as the English ones. The swap counters are kept per kind
 * and not per language, so after a change of language the same count still stands for the same
 * request. File names in the prompts are translated as well, for example 晚餐.md for `dinners.md`,
 * except `cafe.html`, which is the same in both.
 */
const zhCN: TourTexts = {
  titleLab: '工作原理',
  titleSkip: '跳过导览，直接对话',
  heroTitleA: '把事情交给它，',
  heroTitleB: '它真能办成',
  heroSub: '说出你的需求，VovazoRE 会用你的文件、网络和应用去完成，每一步都看得见。',
  heroStart: '开始导览',
  heroSkip: '直接对话',

  scenesTitle: '想从哪里开始？',
  scenesSub: '点一下，需求就会填进对话框；看一看、改一改，再发送。',
  sceneTitles: { life: '生活', work: '工作', create: '创作' },
  sceneDescs: {
    life: '计划、清单和提醒，拿来就能用。',
    work: '零散的笔记，变成能发出去的成品。',
    create: '描述一下，一分钟就能看到。',
  },
  sceneChips: {
    life: [
      {
        label: '一周晚餐计划',
        prompt:
          '帮我安排两个人一周的晚餐，每顿 30 分钟以内，不重样。把菜单和按超市分区整理的购物清单存成 晚餐.md，再打开给我看。',
      },
      {
        label: '每天早上一个好问题',
        prompt:
          '每天早上 8 点给我发一条通知，用一个简短的问题帮我想清楚今天最重要的事。请设成定时任务，并现在就给我第一个问题。',
      },
      {
        label: '周末出游计划',
        prompt:
          '帮我规划一次轻松的周末出游。先问我住在哪里、喜欢什么、预算多少，再把精确到小时的行程和行李清单写进 周末.md，打开给我看。',
      },
    ],
    work: [
      {
        label: '笔记变成会议纪要',
        prompt:
          '把下面的笔记整理成清楚的会议纪要，列出决定和任务表（谁、做什么、何时完成），存成 会议纪要.md 并打开给我看：\n\n周一电话会，安娜 小本 小李。翻译没好，上线推到 5.12。小李 4.30 前搞定翻译。小本：价格页没做完，要出两版，周五给。预算没问题。安娜去跟销售说。下次周四 10 点',
      },
      {
        label: '读懂一张表',
        prompt: '编一份三家门店一年的月销售额，存成 销售.csv。然后用三句话告诉我有什么值得注意的，并画成图表给我看。',
      },
      {
        label: '一封难写的邮件',
        prompt: '我要告诉客户订单会晚到两周。请写三个版本的邮件：亲切、简短、正式，并告诉我你会发哪一封，为什么。',
      },
    ],
    create: [
      {
        label: '一个翻牌小游戏',
        prompt:
          '给这个桌面做一个应用：16 张牌的记忆翻牌游戏，带计时和最佳成绩。深色和浅色主题下都要好看，做好后打开它。',
      },
      {
        label: '小咖啡馆的网页',
        prompt:
          '给一家叫“第二杯”的小咖啡馆设计一个单页网站：营业时间、简短的菜单、怎么去。所有内容放进一个文件 cafe.html，不用外部图片和字体，做好后打开给我看。',
      },
      {
        label: '一幅安静的海港',
        prompt: '用 SVG 画一幅日出时安静的海港：层叠的山、三条船和倒影，颜色柔和。存成 海港.svg 并打开给我看。',
      },
    ],
  },
  swap: '换一个',
  scenesFoot: '按下回车之前，什么都不会发送。',

  finalTitle: '轮到你了',
  finalSub: '用自己的话说就行，不清楚的地方它会问你。',
  finalCta: '开始第一次对话',
  remote: '用手机找它',
  remoteSub: '连接聊天平台',
  contact: '联系我们',
  contactSub: '问题和建议',
  labEntry: '工作原理',
  labEntrySub: '场景与隐私',
  finalFoot: '想再看一遍时，桌面上随时能打开这个导览。',
  steps: ['欢迎', '知识库', '场景', '开始'],
  previous: '上一步',
  next: '下一步',

  backTour: '返回导览',
  backLab: '返回工作原理',
  labTitle: '工作原理',
  labSub: '它能做到哪些事，又有哪些始终留在你手里。',
  labColumns: [
    {
      key: 'scenes',
      kicker: '一个智能体',
      title: '在许多地方帮你做事',
      lead: '无论在哪里，和你对话的都是同一个智能体。你告诉它的事，它会记住并用在下一次。',
      items: [
        ['文件', '读写和搜索工作区里的文件，做好的每个文件都会给你看。'],
        ['网络', '搜索、读网页，也能操作一个你看得见的浏览器。'],
        ['知识库', '把文档存进知识库，需要时再找出来，并注明出处。'],
        ['记忆', '它记住的内容都是纯文本，你可以随时查看和修改。'],
        ['日程', '可以定时工作，也可以在某件事发生时行动。'],
        ['聊天平台', '连接之后，用手机也能找到它。'],
        ['应用', '为这个桌面制作只属于你的小应用。'],
      ],
    },
    {
      key: 'privacy',
      kicker: '你的数据',
      title: '由你掌握',
      lead: '程序运行在你的电脑上，数据也存在那里。以下是什么会离开，以及何时离开。',
      items: [
        ['留在电脑上', '对话、记忆、知识库和应用，都是你主目录里的文件。'],
        ['发给模型', '你的消息，以及智能体为此读取的内容，会发给你选择的模型服务商。'],
        ['访问网络', '智能体的搜索和打开的网页，对方网站能看到，和普通浏览器一样。'],
        ['由你决定', '会改动东西的命令要等你批准，除非你已经长期允许。'],
        ['单独隔开', '通常存放密钥的文件，智能体的工具不会打开；但经你批准的命令仍能读到。'],
      ],
    },
  ],
  advice: '制作应用的建议',
  credits: '开源致谢',
};

/**
 * The tour indexes this with `os.lang`, so each language of the desktop needs an entry under its
 * exact code. `zh-CN` is quoted because of its hyphen.
 */
export const TOUR_L = { en, 'zh-CN': zhCN };
