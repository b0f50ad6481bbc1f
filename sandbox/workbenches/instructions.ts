/** The sentences that the service's own voices understand, with the words that may stand in them. */
const emotion = '你说话的情感是(neutral|happy|sad|angry|fearful|surprised|disgusted)。';
const scene = (words: string) => `你正在进行(${words})，${emotion}`;
const identity = (words: string) => `你正在以一个(${words})的身份说话，${emotion}`;
const role = (words: string) => `你说话的角色是(${words})，${emotion}`;

const understood: Record<string, readonly string[]> = {
  longanyang: [
    emotion,
    scene('闲聊互动|新闻播报|广告促销|比赛解说|语音导航|脱口秀表演'),
    `你现在说话的角色是一个旁白，${emotion}`,
    identity('故事机'),
  ],
  longanhuan: [
    emotion,
    scene('闲聊对话|课堂教学|比赛解说|深夜电台广播|剧情解说|诗歌朗诵|科普知识推广|产品推广|脱口秀表演'),
    role('温和客服'),
  ],
  longhuhu_v3: [
    emotion,
    scene('自由对话|广告促销'),
    role('傲娇公主|元气少女|可爱孩童|机器人|小猪佩奇'),
    identity('故事机|儿童玩具'),
  ],
};

export function instructionProblem(voice: string, instruction?: string): string | undefined {
  const sentences = understood[voice];
  if (!instruction || !sentences) return undefined;
  const isKnown = sentences.some(sentence => new RegExp(`^${sentence}$`).test(instruction));
  return isKnown ? undefined : '[cosyvoice:]Engine return error code: 428';
}
