import type { PictureOrder } from '@/generation/panels/drawPicture';
import { type ComicPlanKey, knownPlanKey } from '../../planKeys';
import { defaultStyleId } from '../../project/comicProject';
import type { ComicAsset, ComicAssetType, ComicProject, ComicPromptSet } from '../../records';
import { comicImageModel } from './imageModel';

export const sheetRatios = [
  { value: '16:9', label: '16:9 横版' },
  { value: '9:16', label: '9:16 竖版' },
  { value: '4:3', label: '4:3 横版' },
  { value: '3:4', label: '3:4 竖版' },
  { value: '1:1', label: '1:1 方形' },
] as const;

const openings: Record<ComicAssetType, string> = {
  character:
    '绘制一张漫画角色设定图：同一个角色的正面、侧面、背面全身站姿并排排列，旁边附两到三个表情特写，所有视角的脸型、发型、服装与配色完全一致。',
  scene:
    '绘制一张漫画场景设定图：先给出场景全貌，再附两处局部细节，空间结构、材质与光线前后一致，画面中不出现人物。',
  prop: '绘制一张漫画道具设定图：同一件道具的正面、侧面与局部细节并排排列，比例、材质与磨损痕迹保持一致，画面中不出现人物。',
};

/** The use that each preset's pages make of the sheets. */
const purposes: Record<ComicPlanKey, string> = {
  single_dialogue: '设定图供带对白气泡的分镜反复参考，面部与口型要清楚。',
  narration: '设定图供旁白叙事的分镜反复参考，整体氛围与轮廓要鲜明。',
  silent: '设定图供无字分镜反复参考，表情与肢体语言要一眼可辨。',
};

const typeNames: Record<ComicAssetType, string> = { character: '角色', scene: '场景', prop: '道具' };

function describeSheet({ type, name, description }: ComicAsset, styleText: string, ratio: string): string {
  return [
    `${typeNames[type]}名称：${name}`,
    description?.trim() && `设定描述：${description.trim()}`,
    styleText.trim() && `画面风格：${styleText.trim()}`,
    `画面比例：${ratio}。背景干净纯色，排版整齐，不出现任何文字、标签、水印或边框装饰。`,
  ]
    .filter(Boolean)
    .join('\n');
}

function composeSheetPrompt(
  asset: ComicAsset,
  { meta }: Pick<ComicProject, 'meta'>,
  { styles }: Pick<ComicPromptSet, 'styles'>,
): string {
  const style = styles.find(({ styleId }) => styleId === (meta.styleId || defaultStyleId));
  const opening = (openings[asset.type] ?? openings.character) + purposes[knownPlanKey(meta.plan)];
  return `${opening}\n\n${describeSheet(asset, style?.content ?? '', sheetRatioOf(asset))}`;
}

const sheetRatioOf = ({ aspectRatio }: Pick<ComicAsset, 'aspectRatio'>) => aspectRatio?.trim() || '16:9';

/** The request for a reference sheet: the picture that makes a character, place or thing look alike on all pages. */
export const sheetOrderOf = (
  asset: ComicAsset,
  comic: ComicProject,
  promptSet: ComicPromptSet,
): PictureOrder => ({
  model: comicImageModel(comic),
  prompt: composeSheetPrompt(asset, comic, promptSet),
  aspectRatio: sheetRatioOf(asset),
  temperature: 0.8,
  resultId: asset.id,
});
