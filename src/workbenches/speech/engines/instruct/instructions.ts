export type InstructMode = 'emotionOnly' | 'sceneAndEmotion' | 'roleAndEmotion' | 'identityAndEmotion';

interface InstructOption {
  label: string;
  /** The sentence, with "{emotion}", "{scene}", "{role}" and "{identity}" for the user's choices. */
  template: string;
}

interface SystemInstruct {
  options: Partial<Record<InstructMode, InstructOption>>;
  scenes?: readonly string[];
  roles?: readonly string[];
  identities?: readonly string[];
}

export const INSTRUCT_EMOTIONS = [
  { value: 'neutral', label: '中性' },
  { value: 'happy', label: '开心' },
  { value: 'sad', label: '悲伤' },
  { value: 'angry', label: '愤怒' },
  { value: 'fearful', label: '恐惧' },
  { value: 'surprised', label: '惊讶' },
  { value: 'disgusted', label: '厌恶' },
];

const emotionOnly = { label: '情感', template: '你说话的情感是{emotion}。' };
const sceneAndEmotion = { label: '场景 + 情感', template: '你正在进行{scene}，你说话的情感是{emotion}。' };
const roleAndEmotion = { label: '角色 + 情感', template: '你说话的角色是{role}，你说话的情感是{emotion}。' };
const identityAndEmotion = {
  label: '身份 + 情感',
  template: '你正在以一个{identity}的身份说话，你说话的情感是{emotion}。',
};

/** The instructions that voices of the catalogue take. They refuse any other sentence, and any other word in it. */
export const systemInstructConfig: Readonly<Record<string, SystemInstruct>> = {
  longanyang: {
    options: {
      emotionOnly,
      sceneAndEmotion,
      roleAndEmotion: {
        label: '角色 + 情感',
        template: '你现在说话的角色是{role}，你说话的情感是{emotion}。',
      },
      identityAndEmotion,
    },
    scenes: ['闲聊互动', '新闻播报', '广告促销', '比赛解说', '语音导航', '脱口秀表演'],
    roles: ['一个旁白'],
    identities: ['故事机'],
  },
  longanhuan: {
    options: { emotionOnly, sceneAndEmotion, roleAndEmotion },
    scenes: [
      '闲聊对话',
      '课堂教学',
      '比赛解说',
      '深夜电台广播',
      '剧情解说',
      '诗歌朗诵',
      '科普知识推广',
      '产品推广',
      '脱口秀表演',
    ],
    roles: ['温和客服'],
  },
  longhuhu_v3: {
    options: { emotionOnly, sceneAndEmotion, roleAndEmotion, identityAndEmotion },
    scenes: ['自由对话', '广告促销'],
    roles: ['傲娇公主', '元气少女', '可爱孩童', '机器人', '小猪佩奇'],
    identities: ['故事机', '儿童玩具'],
  },
};

export const hasSystemInstruct = (voiceId: string): boolean => Object.hasOwn(systemInstructConfig, voiceId);

/** What the user has chosen for a voice of the catalogue. */
export interface InstructChoice {
  mode: InstructMode;
  emotion: string;
  scene: string;
  role: string;
  identity: string;
}

export const usualInstruct: InstructChoice = {
  mode: 'emotionOnly',
  emotion: 'neutral',
  scene: '',
  role: '',
  identity: '',
};

/** The choice in words that the voice knows: the first of each list until the user has picked one. */
export function knownChoice(voiceId: string, choice: InstructChoice): InstructChoice {
  const { scenes = [], roles = [], identities = [] } = systemInstructConfig[voiceId] ?? {};
  const known = (words: readonly string[], word: string) => (words.includes(word) ? word : (words[0] ?? ''));
  return {
    ...choice,
    scene: known(scenes, choice.scene),
    role: known(roles, choice.role),
    identity: known(identities, choice.identity),
  };
}

export function systemInstruction(voiceId: string, given: InstructChoice): string {
  if (!hasSystemInstruct(voiceId)) return '';
  const { mode, ...words } = knownChoice(voiceId, given);
  const template = systemInstructConfig[voiceId]?.options[mode]?.template ?? '';
  return Object.entries(words).reduce((text, [key, word]) => text.replace(`{${key}}`, () => word), template);
}

/** All that the user can choose for a voice. */
export function systemChoices(voiceId: string): InstructChoice[] {
  const { options = {}, scenes = [], roles = [], identities = [] } = systemInstructConfig[voiceId] ?? {};
  const words = [
    {},
    ...scenes.map(scene => ({ scene })),
    ...roles.map(role => ({ role })),
    ...identities.map(identity => ({ identity })),
  ];
  return (Object.keys(options) as InstructMode[]).flatMap(mode =>
    INSTRUCT_EMOTIONS.flatMap(({ value: emotion }) =>
      words.map(word => ({ ...usualInstruct, mode, emotion, ...word })),
    ),
  );
}

/** The choice that leads to this instruction; the usual one where the voice would be told something else. */
export const choiceOf = (voiceId: string, instruction: unknown): InstructChoice =>
  systemChoices(voiceId).find(choice => systemInstruction(voiceId, choice) === instruction) ?? usualInstruct;

export const dialectInstruction = (dialect: string) => (dialect ? `请用${dialect}表达。` : '');

const dialects =
  '广东话 东北话 甘肃话 贵州话 河南话 湖北话 江西话 闽南话 宁夏话 山西话 陕西话 山东话 上海话 四川话 天津话 云南话'.split(
    ' ',
  );

export const PLUS_DIALECTS: readonly string[] = dialects;

interface FixedInstruction {
  label: string;
  template: string;
}

const fixed = (rows: Record<string, string>): FixedInstruction[] =>
  Object.entries(rows).map(([label, template]) => ({ label, template }));

/** The instructions that cloned voices understand. */
export const CLONED_VOICE_INSTRUCTIONS: readonly {
  category: string;
  instructions: readonly FixedInstruction[];
}[] = [
  {
    category: '方言',
    instructions: dialects.map(label => ({ label, template: dialectInstruction(label) })),
  },
  {
    category: '语速/音量',
    instructions: fixed({
      非常大声: '请尽可能非常大声地说一句话。',
      非常轻声: '请非常轻声地说一句话。',
      极慢语速: '请用尽可能慢地语速说一句话。',
      极快语速: '请用尽可能快地语速说一句话。',
      稍慢语速: '你可以慢一点说吗',
      稍快语速: '你可以快一点说吗',
      慢语速: '你可以非常慢一点说吗',
      快语速: '你可以非常快一点说吗',
    }),
  },
  {
    category: '情感',
    instructions: fixed({
      生气: '请非常生气地说一句话。',
      开心: '请非常开心地说一句话。',
      恐惧: '请非常恐惧地说一句话。',
      悲伤: '请非常伤心地说一句话。',
      惊讶: '请非常惊讶地说一句话。',
      坚定: '请尽可能表现出坚定的感觉。',
      愤怒: '请尽可能表现出愤怒的感觉。',
    }),
  },
  {
    category: '语调',
    instructions: fixed({
      亲和: '请尝试一下亲和的语调。',
      冷酷: '请用冷酷的语调讲话。',
      威严: '请用威严的语调讲话。',
      自然: '我想体验一下自然的语气。',
      威胁: '我想看看你如何表达威胁。',
      智慧: '我想看看你怎么表现智慧。',
      诱惑: '我想看看你怎么表现诱惑。',
    }),
  },
  {
    category: '风格',
    instructions: fixed({
      活泼: '我想听听用活泼的方式说话。',
      激昂: '我想听听你用激昂的感觉说话。',
      沉稳: '我想听听你用沉稳的方式说话的样子。',
      自信: '我想听听你用自信的感觉说话。',
      兴奋: '你能用兴奋的感觉和我交流吗？',
      狂傲: '你能否展示狂傲的情绪表达？',
      优雅: '你能展现一下优雅的情绪吗？',
      幸福: '你可以用幸福的方式回答问题吗？',
      温柔: '你可以做一个温柔的情感演示吗？',
      冷静: '能用冷静的语调和我谈谈吗？',
      深沉: '能用深沉的方法回答我吗？',
      粗犷: '能用粗犷的情绪态度和我对话吗？',
      阴森: '用阴森的声音告诉我这个答案。',
      坚韧: '用坚韧的声音告诉我这个答案。',
      自然闲聊: '用自然亲切的闲聊风格叙述。',
      广播剧: '用广播剧博客主的语气讲话。',
    }),
  },
];
