import type { FractionRect } from '@/storage/media/pixels/geometry';
import { closingClause, placeOf } from '../../pictureRuns/marks';
import { type ElementEditItem, maxItems } from '../items';

const maxReferences = 3;

export type ItemsCheck = { ok: true } | { ok: false; message: string };

function refusalOf({ name, action, prompt, target }: ElementEditItem): string | undefined {
  if (action === 'modify') return prompt?.trim() ? undefined : `「${name}」还没写要改成什么样`;
  return target ? undefined : `「${name}」还没拖到目标位置`;
}

/** Whether a run can start with these items. */
export function validateElementEditItems(items: readonly ElementEditItem[]): ItemsCheck {
  const references = items.filter(({ referenceImage }) => referenceImage).length;
  const message =
    (items.length === 0 && '请先在图上选中至少一处要编辑的内容') ||
    (items.length > maxItems && `一次最多编辑 ${maxItems} 处，请分两次生成`) ||
    (references > maxReferences && `一次最多带 ${maxReferences} 张参考图，请先去掉几张`) ||
    items.map(refusalOf).find(Boolean);
  return message ? { ok: false, message } : { ok: true };
}

/** Describes the place of a box in the photo. */
function whereIs({ left, top, width, height }: FractionRect): string {
  const centre = { x: left + width / 2, y: top + height / 2 };
  const { region, xPct, yPct } = placeOf(centre, { width: 1, height: 1 });
  return `画面${region}（横向约${xPct}%、纵向约${yPct}%处）`;
}

interface Move {
  name: string;
  where: string;
  to: string;
  fromTag?: string;
  toTag?: string;
}

/**
 * The instruction for a moved element. The sent picture shows it at its new place already, and the model repairs the
 * traces.
 */
export const buildMoveInstruction = ({ name, where, to, fromTag = '', toTag = '' }: Move): string =>
  `${fromTag}${where}原来的「${name}」已经移走，那里不要再出现「${name}」，补成与周围一致的背景；${toTag}「${name}」现在在${to}，保持它现在的外形、姿态与颜色，不要重画，只把边缘、影子与前后遮挡修得自然衔接；画面里「${name}」只出现这一次`;

export interface LineOptions {
  moveTags?(number: number): { fromTag: string; toTag: string };
  editPrefix?(number: number): string;
  editSuffix?: string;
}

interface EditLines {
  /** The instructions, one for each item. */
  lines: string[];
  /** The reference pictures, in the order in which the instructions mention them. */
  referenceImages: string[];
}

export function buildEditItemLines(items: readonly ElementEditItem[], options: LineOptions = {}): EditLines {
  const { moveTags, editPrefix, editSuffix = '' } = options;
  const referenceImages: string[] = [];
  const lines = items.map(({ name, action, bbox, target, prompt = '', referenceImage }, index) => {
    const number = index + 1;
    const where = whereIs(bbox);
    const asked = prompt.trim();
    if (action === 'move') {
      const instruction = buildMoveInstruction({
        name,
        where,
        to: whereIs(target ?? bbox),
        ...moveTags?.(number),
      });
      return `${number}. ${instruction}${asked && `；补充要求：${asked}`}`;
    }
    // The photo is the first picture.
    const likeness = referenceImage ? `，样子参照第 ${referenceImages.push(referenceImage) + 1} 张图` : '';
    return `${number}. ${editPrefix?.(number) ?? ''}${where}的「${name}」：${asked}${likeness}${editSuffix}`;
  });
  return { lines, referenceImages };
}

/** The labels on the picture's boxes, which the prompt uses too. */
export const boxLabels = {
  modified: (number: number) => `${number}`,
  from: (number: number) => `${number}原`,
  to: (number: number) => `${number}新`,
};

export function buildAnnotatedEditPrompt(items: readonly ElementEditItem[]) {
  const { lines, referenceImages } = buildEditItemLines(items, {
    moveTags: number => ({
      fromTag: `「${boxLabels.from(number)}」框：`,
      toTag: `「${boxLabels.to(number)}」框：`,
    }),
    editPrefix: number => `${boxLabels.modified(number)} 号框里`,
    editSuffix: '，只修改这一个对象，画面中其它同类对象保持原样',
  });
  const prompt = [
    '这张照片上用红色方框和序号标出了要修改的位置，序号与下面的条目一一对应（移动类的原位置标「序号原」、新位置标「序号新」）；红框和序号只是标记，不是照片内容。',
    `请逐条全部执行：${lines.join('；')}。`,
    '除上述条目涉及的对象外，画面其余部分保持原样——构图、取景、色调、光线、其它物体都不要改动。',
    closingClause({ hasAnnotations: true }),
  ].join('');
  return { prompt, referenceImages };
}
