export const TEMPLATE_CATEGORIES = ['文本生成', '参考生成', '时间控制', '多语种'] as const;
export type TemplateCategory = (typeof TEMPLATE_CATEGORIES)[number];

/** A ready-made script for seed-audio. */
export interface SpeechTemplate {
  id: string;
  category: TemplateCategory;
  title: string;
  desc: string;
  /** A CSS background. */
  cover: string;
  /** An example of how the template sounds. */
  audioUrl?: string;
  script: string;
}

/** A cover, by the hue that its gradient starts from. */
const cover = (hue: number) =>
  `linear-gradient(135deg, oklch(0.62 0.17 ${hue}), oklch(0.32 0.1 ${(hue + 60) % 360}))`;

export const speechTemplates: readonly SpeechTemplate[] = [
  {
    id: 'night-radio',
    category: '文本生成',
    title: '深夜电台',
    desc: '低声独白，情绪慢慢铺开',
    cover: cover(280),
    script:
      '[压低声音，像在耳边说话]这里是午夜十二点的城市，欢迎你，还没有睡的人。\n[停顿，轻轻叹气]今天有位听众来信说，她搬进新家的第一晚，听见楼上有人在弹琴，弹的正是她小时候学过的那一首。\n[带着笑意]你看，世界有时候会用很轻的声音，告诉你：别怕，我在。',
  },
  {
    id: 'launch',
    category: '文本生成',
    title: '新品发布',
    desc: '节奏明快，层层推高',
    cover: cover(30),
    script:
      '[沉稳，留出悬念]三年，一千多次推倒重来。\n[语速渐快，越来越兴奋]我们只想回答一个问题：如果一台相机，能像眼睛一样看见黑夜，会怎么样？\n[有力地宣布]今天，它来了。',
  },
  {
    id: 'fairy-tale',
    category: '文本生成',
    title: '睡前童话',
    desc: '温柔旁白与角色对白',
    cover: cover(150),
    script:
      '[温柔舒缓]从前，森林里住着一只怕黑的小狐狸。\n[奶声奶气，有些害怕]“月亮月亮，你能不能不要下班呀？”\n[慈祥，慢慢地]月亮笑了：“我不下班，我只是去照亮另一只小狐狸的窗户。”',
  },
  {
    id: 'same-voice',
    category: '参考生成',
    title: '同一副嗓音，换一种心情',
    desc: '沿用 @音频1 的音色，情绪由平静到激动',
    cover: cover(220),
    script:
      '参考 @音频1 的音色。\n[平静]我以为我已经忘了。\n[声音发颤]可是打开那个抽屉的时候，信还在，一封都没有少。\n[激动，几乎喊出来]他一直都留着！',
  },
  {
    id: 'same-style',
    category: '参考生成',
    title: '接着上一段往下说',
    desc: '延续 @音频1 的音色、节奏与风格',
    cover: cover(190),
    script:
      '参考 @音频1 的音色、节奏和风格继续：\n穿过这条老街，就到了江边。每天傍晚，卖糖画的老人都会在桥头支起小摊，糖稀落在石板上，一只凤凰就活了。',
  },
  {
    id: 'countdown',
    category: '时间控制',
    title: '广告片三段式',
    desc: '每一句落在指定的秒数上',
    cover: cover(350),
    script: '[0:3]清晨六点，城市还没有醒。\n[4:7]第一杯咖啡，已经在路上。\n[8:10]早安，从这一口开始。',
  },
  {
    id: 'trailer',
    category: '时间控制',
    title: '预告片旁白',
    desc: '留白给画面，最后一句收住',
    cover: cover(60),
    script:
      '[0:3][低沉，缓慢]那一年，海水退去了三十公里。\n[6:9][压抑着恐惧]没有人问，它什么时候会回来。\n[12:14][一字一顿]它，回来了。',
  },
  {
    id: 'airport',
    category: '多语种',
    title: '机场广播',
    desc: '中文与英语依次播报',
    cover: cover(250),
    script:
      '[清晰，礼貌]各位旅客请注意，飞往上海的航班现在开始登机，请您前往十二号登机口。\nLadies and gentlemen, the flight to Shanghai is now boarding at gate twelve.',
  },
  {
    id: 'travel',
    category: '多语种',
    title: '旅行短片',
    desc: '中文旁白，夹一句日语问候',
    cover: cover(110),
    script:
      '[轻快]京都的清晨，从一声问候开始。\n[微笑着]おはようございます。今日もいい天気ですね。\n[轻快]推开木门，热豆腐的香气就飘了过来。',
  },
];
