import type { ComicPage, ComicStoryboard } from '../../records';
import { identityFeaturesOf } from './identityFeatures';
import type { CastMember } from './pageCast';
import { asSentence, clean, joinLines, labelled } from './texts';

const mostCharacters = 4;

const camera =
  '镜头调度：分格顺序与分镜顺序一致，上方交代空间与环境，中部推进动作与冲突，下方落在情绪特写、关键道具或结果上；阅读路径自上而下清晰连贯。';
const light = '光影与色调：主光方向与明暗层次服从情绪；关键角色面部始终可辨认；背景细节丰富但不抢主体。';
const continuity =
  '连续性要求：人物的脸型、发型、服装、体型、标志性道具与配色必须与角色设定一致；分格之间任何角色都不得改变身份、年龄或核心外貌。';
const featuresRule =
  '以上特征在正面、半身、特写与表情特写中必须清晰可见；痣、泪痣、伤疤、胎记与纹身必须位于准确位置，不得遗漏、不得左右镜像，也不得被头发、阴影或文字框遮挡。';
const textSource =
  '画面可见文字唯一来源：只允许绘制「对话气泡与旁白」一节列出的文字；分镜、构图、场景、动作、角色与设定描述都不是字幕，禁止画进画面。';
const lettering =
  '文字与排版要求：对白与旁白框四周留出空间；文字不得遮挡人脸与关键动作；边框清楚、对比鲜明，逐字按原文绘制。';
const quality =
  '生成要求：输出完整的一页漫画，边缘清晰、构图稳定、分格边框明确；无水印、无标志、无乱码或无关文字；不同角色不得画成同一个人；不得遗漏关键情节动作；对白与旁白不得被裁切。';

type PageLike = Pick<ComicPage, 'storyboard' | 'prompt'> & { pageNo?: number };

/** The first few of them, with what can be seen of each. */
export function charactersText(cast: readonly CastMember[]): string {
  return cast
    .slice(0, mostCharacters)
    .map(({ name, role, description }) => {
      const facts = [role, description].filter(Boolean).join('，');
      return name + (facts && `：${facts}`);
    })
    .join('；');
}

function featuresText(cast: readonly CastMember[]): string {
  return cast
    .flatMap(({ name, description }) => {
      const features = identityFeaturesOf(description);
      return features.length > 0 ? `${name}：${features.join('；')}` : [];
    })
    .slice(0, mostCharacters)
    .join('；');
}

function lettersText(narration: string, dialogue: string): string {
  const parts = [
    narration &&
      `旁白框（文字必须严格按原文绘制，禁止改写；全页只允许这一个旁白框，禁止拆分、扩写或补充其他旁白）：${narration}`,
    dialogue && `对白气泡（只绘制整理后的实际台词，禁止添加说话人标签）：${dialogue}`,
  ].filter(Boolean);
  if (parts.length === 0) {
    return '对话气泡与旁白：当前页没有可见文字，禁止自行添加对白、旁白、字幕或拟声词。';
  }
  return asSentence(`对话气泡与旁白：${parts.join('；')}`);
}

/** Whom the bubbles' tails point to, as far as the plan or the user has said. */
function tailsText({ dialogue, dialogueLines = [] }: ComicStoryboard): string {
  if (!clean(dialogue)) return '';
  const tails = dialogueLines.flatMap(({ speaker }, index) =>
    speaker?.trim() ? `第 ${index + 1} 句 ${speaker.trim()}` : [],
  );
  return tails.length > 0 ? `气泡尾巴的指向（说话人名字不写进画面）：${tails.join('；')}。` : '';
}

/** The part of a prompt that describes one page. */
export function composePageBlock(page: PageLike, cast: readonly CastMember[], styleName: string): string {
  const { scene, focus, composition, narration, dialogue, emotion } = page.storyboard;
  const named = cast.filter(({ isNamed }) => isNamed);
  const features = featuresText(cast.length > mostCharacters ? named : cast);
  const latest = [labelled('场景', scene), labelled('对白气泡文字', dialogue), labelled('旁白', narration)];
  const place = clean(scene);
  return joinLines([
    `第${page.pageNo || 1}页提示词`,
    `整体画风：${styleName}。竖版静态漫画页面，画面完整、分格清晰，人物形象与其他页面保持一致。`,
    labelled('画面构图与镜头', composition),
    camera,
    labelled('场景环境', scene),
    labelled('角色描述', charactersText(named.length > 0 ? named : cast)),
    labelled('画面重点', focus),
    labelled('情绪氛围词', emotion),
    light,
    continuity,
    features && `不可遗漏身份特征：${features}。${featuresRule}`,
    lettersText(clean(narration), clean(dialogue)),
    labelled('原始分镜/补充提示词（仅用于补充与当前页最新内容不冲突的构图细节）', page.prompt),
    latest.some(Boolean) &&
      `当前页最新内容（最高优先级，必须覆盖前面的旧分镜和补充提示词）：${latest.filter(Boolean).join('；')}`,
    textSource,
    place &&
      `场景替换强制规则：本页场景以“${place}”为准；旧分镜或旧提示词中与之冲突的地点、环境、动作和道具一律忽略。`,
    lettering + tailsText(page.storyboard),
    quality,
  ]);
}
