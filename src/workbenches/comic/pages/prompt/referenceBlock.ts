import type { ComicAsset, ComicMeta } from '../../records';
import { identityFeaturesOf } from './identityFeatures';
import type { CastMember } from './pageCast';
import { clean, joinLines } from './texts';

const longestStyle = 240;
const mostAnchors = 8;
const mostAssets = 4;

/** Tells the model whether it gets a reference's picture. A style picture never goes along, only what was seen in it. */
export function referenceStatusText(hasMainImage: boolean, styleDescription?: string): string {
  const seen = clean(styleDescription);
  const status = hasMainImage
    ? '已提供主参考图，脸型、发型、服装、体态、色彩关系优先按参考图；若参考图缺少最新不可遗漏身份特征，以文字身份特征为准'
    : '暂无上传参考图，以文字设定为准';
  return status + (seen && `；画风/形象描述：${seen}`);
}

/** A reference's status, where `pictures` are those that the model gets. */
const statusOf = (asset: ComicAsset | undefined, pictures: readonly string[]) =>
  referenceStatusText(pictures.includes(asset?.image?.trim() ?? ''), asset?.styleDescription);

function cutStyle(style: string): string {
  const text = style.trim();
  return text.length > longestStyle ? `${clean(text.slice(0, longestStyle))}。` : text;
}

function characterLines(cast: readonly CastMember[], pictures: readonly string[]): string[] {
  const facts = cast.map(({ name, role, description, card }) => {
    const words = [role, description].filter(Boolean).join('；') || name;
    const features = identityFeaturesOf(description);
    return {
      anchor: `- 角色 ${name}：${words}。参考状态：${statusOf(card, pictures)}。`,
      features: features.length > 0 ? `- ${name}：${features.join('；')}` : '',
    };
  });
  const features = facts.map(fact => fact.features).filter(Boolean);
  return [
    ...(facts.length > 0
      ? ['角色一致性锚点：', ...facts.slice(0, mostAnchors).map(({ anchor }) => anchor)]
      : []),
    ...(features.length > 0
      ? [
          '不可遗漏身份特征：',
          ...features.slice(0, mostAnchors),
          '以上特征在出现该角色的每一张图中都必须可见；痣、伤疤、胎记与纹身必须位于准确位置，不得遗漏或左右镜像。',
        ]
      : []),
  ];
}

interface PageFacts {
  cast: readonly CastMember[];
  settings: readonly ComicAsset[];
  pictures: readonly string[];
}

function settingLines({ settings, pictures }: PageFacts, type: ComicAsset['type'], label: string) {
  const own = settings.filter(setting => setting.type === type);
  if (own.length === 0) return [];
  const lines = own.slice(0, mostAssets).map(asset => {
    const rule = clean(asset.variationRule);
    const words = [clean(asset.description) || clean(asset.name), rule && `变化规则：${rule}`];
    return `- ${label} ${clean(asset.name)}：${words.filter(Boolean).join('；')}。参考状态：${statusOf(asset, pictures)}。`;
  });
  return [`${label}一致性锚点：`, ...lines];
}

/** The part of a prompt that is the same for all pages: the style, the characters, and recurring places and things. */
export function composeReferenceBlock(
  { worldAnchors }: Pick<ComicMeta, 'worldAnchors'>,
  { styleName, styleCore, ...page }: PageFacts & { styleName: string; styleCore: string },
): string {
  const texts = Array.isArray(worldAnchors) ? worldAnchors.filter(anchor => typeof anchor === 'string') : [];
  const anchors = [...new Set(texts.map(clean).filter(Boolean))].slice(0, mostAnchors);
  const style = cutStyle(styleCore);
  return joinLines([
    '【项目级强制参考设定】以下设定规定画风与外观，优先于旧分镜提示词与模型自行发挥，本页必须执行；画哪些角色、场景与道具，以本页内容为准。',
    `统一画面风格锁定：${styleName}。全篇漫画使用同一套线条、光影、质感、色彩、镜头语言与分格美学，任何一页都不得切换风格。`,
    style && `当前画风核心描述：${style}`,
    ...(anchors.length > 0 ? ['旧版世界观锚点：', ...anchors.map(anchor => `- ${anchor}`)] : []),
    ...characterLines(page.cast, page.pictures),
    ...settingLines(page, 'scene', '场景'),
    ...settingLines(page, 'prop', '道具'),
    '执行规则：本页提示词中的画风与外观同以上设定冲突时，以设定为准；旧参考图与最新身份特征冲突时，以文字特征为准；重新生成单页时，保持同样的画风与角色设定。',
  ]);
}
