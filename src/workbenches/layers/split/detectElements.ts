import { isRecord } from '@/common/isRecord';
import { askTextModel } from '@/generation/panels/askTextModel';
import { seeingTextModel } from '@/generation/panels/textModelChoice';
import { TaskFailedError } from '@/models/tasks/taskFailedError';
import { listInAnswer } from '@/models/text/answerJson';
import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import type { PaidOrder } from '@/models/transport/paidOrder';
import { parseBox } from '../requests';
import type { LayerBox } from '../stack/records';
import { parseBoundingBox } from './boxes';

const kinds = ['text', 'subject', 'product', 'decor'] as const;

export type ElementKind = (typeof kinds)[number];

export interface DetectedElement {
  name: string;
  kind: ElementKind;
  bbox: LayerBox;
  /** The words written on the element. */
  text?: string;
}

const timeoutMs = 90_000;

/** Some models count in thousandths, whatever they are asked for. */
function readBox(value: unknown): LayerBox | undefined {
  const box = parseBoundingBox(value);
  return parseBox(box?.some(part => part > 1) ? box.map(part => part / 1000) : box);
}

export function parseDetectedElement(value: unknown): DetectedElement | undefined {
  if (!isRecord(value) || typeof value.name !== 'string' || !value.name.trim()) return undefined;
  const bbox = readBox(value.bbox);
  if (!bbox) return undefined;
  const kind = kinds.find(known => known === value.kind) ?? 'decor';
  const text = kind === 'text' && typeof value.text === 'string' ? value.text.trim().slice(0, 500) : '';
  return { name: value.name.trim().slice(0, 20), kind, bbox, ...(text && { text }) };
}

/** Reads the list in a model's answer, whatever stands around it. Each name is taken once. */
export function readElementList(answer: string, cap: number): DetectedElement[] {
  const found = new Map<string, DetectedElement>();
  for (const element of (listInAnswer(answer) ?? []).map(parseDetectedElement)) {
    const key = element?.name.toLowerCase() ?? '';
    if (element && !found.has(key) && found.size < cap) found.set(key, element);
  }
  return [...found.values()];
}

const instruction = (cap: number) =>
  [
    `请识别附件图片中可以单独成为图层的元素，最多 ${cap} 个，文字优先。`,
    '只输出一个 JSON 列表，每项含：name（不超过 20 字，互不重复）、kind（text、subject、product、decor 之一）、bbox（{"left":左,"top":上,"right":右,"bottom":下}，取值 0 到 1，是相对整张图宽高的比例）。',
    'kind 为 text 时再加 text：图中的原文，保留换行。',
  ].join('\n');

/** Asks a model with vision for the things in a picture, and their places. */
export async function detectLayerElements(
  sourceImage: string,
  maxLayers = 8,
  order: PaidOrder,
): Promise<DetectedElement[]> {
  if (!sourceImage) throw new Error('源图为空，无法识别图层元素');
  const modelId = seeingTextModel(getCurrentTextModelCatalog());
  if (!modelId) throw new Error('当前没有可用的文本模型，请稍后重试');
  const picture = { type: 'image', url: sourceImage, name: '待拆图层的图片', fileType: 'image' } as const;
  const signal = AbortSignal.timeout(timeoutMs);
  const answer = await askTextModel(
    {
      user: instruction(maxLayers),
      attachments: [picture],
      modelId,
      featureKey: null,
      temperature: 0.2,
      order,
    },
    signal,
  ).catch(error => {
    if (!signal.aborted) throw error;
    throw new Error('图层元素识别超时（90s 未响应）：文本推理服务可能不可用，请稍后重试');
  });
  const elements = readElementList(answer, maxLayers);
  if (elements.length === 0) {
    throw new TaskFailedError(
      '图层元素识别失败：模型未返回可用清单，请重试或更换文本模型（当前模型可能不支持看图）',
    );
  }
  return elements;
}
