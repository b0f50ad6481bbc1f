import type { Point, Size } from '@/canvas/model/records';
import { clamp } from '@/common/numbers';

/** A text on the photo. The functions here turn a retouch's marks into words. Points are pixels of the photo. */

export interface MarkedText {
  text: string;
  center: Point;
  /** The arrow that the text belongs to. */
  ownerId?: string;
}

export interface MarkedArrow {
  id?: string;
  tail: Point;
  tip: Point;
}

const onlyThat = '除要求修改的内容外，其余画面的构图、人物、光线、色彩与细节都与原图保持一致。';

/** The clause at the end of every prompt of a retouch or an element edit. */
export const closingClause = ({ hasAnnotations }: { hasAnnotations: boolean }): string =>
  hasAnnotations
    ? `\n\n${onlyThat}图中的箭头、方框、编号、手写文字等标注只用来说明要求，成品里不得出现任何标注痕迹。`
    : `\n\n${onlyThat}`;

const visibly = '修改必须明显可见；「一点/稍微」指约 15%–30% 的明确调整，既不要夸张，也不要轻到看不出来。';

const numbered = (instructions: readonly string[]) =>
  instructions.map((text, index) => `${index + 1}. ${text}`).join('；');

/** The prompt for an image model that reads the marks itself. */
export function buildAnnotationEditPrompt(request: {
  userHint?: string;
  instructions?: readonly string[];
  hasAnnotations: boolean;
}): string {
  const { userHint = '', instructions = [], hasAnnotations } = request;
  const lead = userHint.trim() || '按图中箭头、文字、框选等标注的意图修改图片；未标注区域保持原样不变。';
  const asked = instructions.map(text => text.trim()).filter(Boolean);
  const closing = closingClause({ hasAnnotations });
  if (asked.length === 0) return lead + closing;
  return `${lead}\n图中标注的修改要求，逐条全部执行、每条只作用于其所指的那一个对象：${numbered(asked)}。\n\n每一条都必须真正执行，并在成品中一眼就能看出与原图不同，禁止原样照抄原图。${visibly}${closing}`;
}

/** The prompt for an image model that gets the photo without the marks. */
export const buildInstructionListPrompt = (instructions: readonly string[]): string =>
  `对这张照片做以下修改，逐条全部执行、不得遗漏：${numbered(instructions)}。\n\n每条指令只作用于它所描述位置上的那一个对象；画面中其它同类对象（其他人、其他树、其他山峰等）必须逐一保持原样，数量、位置和姿态都不变。例如去掉一个人，只去掉那一个人，绝不是清空所有人。没有提到的内容保持不变。${visibly}${closingClause({ hasAnnotations: false })}`;

const columns = ['左', '中', '右'];
const rows = ['上', '中', '下'];

/** Describes the place of a point in a photo in words. */
export function placeOf({ x, y }: Point, { width, height }: Size) {
  const [across, down] = [clamp(x / width, 0, 1), clamp(y / height, 0, 1)];
  const third = (part: number) => Math.min(2, Math.floor(part * 3));
  const [column, row] = [columns[third(across)], rows[third(down)]];
  const region = column === row ? '正中' : `${column}${row}部`;
  return { region, xPct: Math.round(across * 100), yPct: Math.round(down * 100) };
}

function pairTexts(texts: readonly MarkedText[], arrows: readonly MarkedArrow[]) {
  const arrowOf = new Map<MarkedText, MarkedArrow>();
  const free = new Set(arrows);
  function pair(text: MarkedText, arrow: MarkedArrow | undefined) {
    if (!arrow || arrowOf.has(text) || !free.delete(arrow)) return;
    arrowOf.set(text, arrow);
  }
  for (const text of texts) {
    if (text.ownerId)
      pair(
        text,
        arrows.findLast(({ id }) => id === text.ownerId),
      );
  }
  const pairs = texts.flatMap(text =>
    arrows.map(arrow => ({
      text,
      arrow,
      apart: Math.hypot(arrow.tail.x - text.center.x, arrow.tail.y - text.center.y),
    })),
  );
  for (const { text, arrow } of pairs.sort((a, b) => a.apart - b.apart)) pair(text, arrow);
  return arrowOf;
}

/** Makes an instruction of each text on the photo, with the place that its arrow points at. */
export function buildArrowInstructions(
  texts: readonly MarkedText[],
  arrows: readonly MarkedArrow[],
  photo: Size,
): string[] {
  const arrowOf = pairTexts(texts, arrows);
  return texts.flatMap(marked => {
    const text = marked.text.trim();
    if (!text) return [];
    const arrow = arrowOf.get(marked);
    const { region, xPct, yPct } = placeOf(arrow?.tip ?? marked.center, photo);
    return arrow
      ? `照片${region}（横向约${xPct}%、纵向约${yPct}%处）箭头所指的那一个对象：${text}，只修改这一个对象，画面中其它同类对象保持原样`
      : `照片${region}附近标注要求：${text}，只作用于该标注对应的对象`;
  });
}

/** The beginning of a prompt when the photo is also sent with its marks, as the picture of this number. */
export const markedPicturePrefix = (position: number): string =>
  `第 1 张是要修改的照片，第 ${position} 张是同一张照片带标注的版本：请读懂其中箭头、文字、框选的意图，只在第 1 张照片上修改，不要把标注画进成品。`;

/** Adds an explanation of the reference pictures, with the names by which the prompt mentions them. */
export function addReferencePreamble<Picture>(
  prompt: string,
  sources: readonly Picture[],
  references: readonly Picture[] = [],
): { prompt: string; pictures: Picture[] } {
  if (references.length === 0) return { prompt, pictures: [...sources] };
  // The photo itself is picture 1.
  const first = sources.length + 2;
  const names = references.map((_, index) => `第 ${first + index} 张是参考图${index + 1}`).join('，');
  return {
    prompt: `第 ${first} 张起的 ${references.length} 张是参考图（${names}；提示词里的「@参考图N」即指参考图N），只用来参考其中的样式、元素或人物外观；它们不是要修改的照片，不要输出它们的画面或取景。${prompt}`,
    pictures: [...sources, ...references],
  };
}
