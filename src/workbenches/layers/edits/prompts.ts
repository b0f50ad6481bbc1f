import type { LayerEditRequest } from '../requests';
import { perMilleTag } from '../split/boxes';
import type { LayerBox } from '../stack/records';

type Edit = Pick<LayerEditRequest, 'kind' | 'prompt' | 'text'>;

function instructionOf({ kind, prompt = '', text = '' }: Edit): string {
  return kind === 'retext'
    ? `把图中的文字改成『${text.trim()}』，保持原有字体风格、颜色、大小与排版，原来的文字不要保留`
    : prompt.trim();
}

/** `region` is the tag of the box in which the element lies. */
export function buildLayerEditPrompt(edit: Edit, layerName: string, region?: string): string {
  const name = layerName.trim();
  const instruction = instructionOf(edit).replace(/[。．.!！]+$/, '');
  const subject = name ? `图中的元素是「${name}」，` : '对图中的元素';
  return [
    `${subject}执行：${region ? `对 ${region} 区域内的这个元素` : ''}${instruction}。`,
    '严格保持该元素的身份特征、材质、颜色与光影不变，仅改变指令要求的部分。',
    '改变视角或角度时，透视与投影自然跟随变化，不要把它重画成另一个物体。',
    ...(region
      ? ['画面中其他元素与背景保持原样不变。', '元素在画面中的位置与大小尽量与原图一致，构图与画幅不变。']
      : ['构图与画幅不变。']),
  ].join('\n');
}

interface TextSample {
  text: string;
  /** Whether the sample's cells stand one above the other. */
  vertical: boolean;
  /** The colour behind the words, as the prompt names it. */
  background: string;
}

export function buildTextSamplePrompt({ text, vertical, background }: TextSample): string {
  const [given, blank] = vertical ? ['上', '下'] : ['左', '右'];
  const layout = text.trim().includes('\n')
    ? '按我给的换行分行'
    : '排版也与样本一致：行数相同、每行字数尽量均分';
  return [
    `这张图分成${given}${blank}两格，中间有一条分隔线。${given}格是一段文字的样本，${blank}格是空白。`,
    `请在${blank}格的空白处写出『${text.trim()}』：字体风格、笔迹、质感、描边、颜色、字号与笔画粗细都与${given}格的样本完全一致，${layout}，在${blank}格内上下左右居中，四周留出与样本相近的边距，不超出${blank}格。`,
    `${given}格保持原样不要修改。${blank}格只写这段文字，不要写${given}格的原文，不要添加任何其他内容，${blank}格背景保持纯色 ${background} 不变。`,
  ].join('\n');
}

const boxMargin = 0.12;

/**
 * Asks the model to cut one thing out of a picture. The box is only a hint, since a repainted thing may have grown a
 * little.
 */
export function buildCutPrompt([x1, y1, x2, y2]: LayerBox, layerName: string): string {
  const [across, down] = [(x2 - x1) * boxMargin, (y2 - y1) * boxMargin];
  const tag = perMilleTag([x1 - across, y1 - down, x2 + across, y2 + down]);
  return `${tag} 只把框内的「${layerName.trim() || '元素'}」提取为一个独立图层，其他内容完整保留在底图里`;
}
