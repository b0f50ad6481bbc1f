import { z } from 'zod';
import type { SandboxContext } from '../context';
import { Refusal } from '../refusal';
import { json, type SandboxReply, type SandboxRequest } from '../router';

/** Left, top, right and bottom, in thousandths of the picture. */
type Box = [number, number, number, number];

const maxBytes = 10 * 1024 * 1024;

/** A PNG or JPEG by its own bytes, whatever its label says. */
function isTaken(sent: string): boolean {
  const [, data = ''] = /^data:image\/\w+;base64,(.+)$/s.exec(sent) ?? [];
  const bytes = Buffer.from(data, 'base64');
  const isPicture = bytes.subarray(1, 4).toString('latin1') === 'PNG' || bytes.readUInt16BE(0) === 0xffd8;
  return data !== '' && isPicture && bytes.length <= maxBytes;
}

export const decompositionRequest = z.strictObject({
  model: z.literal('doubao-seedream-5.0-pro[o]'),
  image: z.string().refine(isTaken, 'the image must be a PNG or JPEG of at most 10 MB'),
  layer_decomposition: z.literal(true),
  response_format: z.literal('url'),
  watermark: z.literal(false),
  prompt: z.string().min(1).optional(),
  size: z.enum(['1K', '2K']),
});

export type DecompositionRequest = z.output<typeof decompositionRequest>;

/** The things that the practice models see in every picture. */
const things: { name: string; box: Box; text?: string }[] = [
  { name: '主体', box: [250, 300, 750, 850] },
  { name: '标题', box: [100, 60, 900, 220], text: '夏日新品' },
  { name: '角标', box: [780, 780, 960, 960] },
];

function boxesIn(prompt = ''): Box[] {
  return [...prompt.matchAll(/<bbox>(\d+) (\d+) (\d+) (\d+)<\/bbox>/g)].map(([, ...numbers]) => {
    const [x1 = 0, y1 = 0, x2 = 0, y2 = 0] = numbers.map(Number);
    if (x1 >= x2 || y1 >= y2 || Math.max(x2, y2) > 1000) throw new Refusal('prompt: a box encloses nothing');
    return [x1, y1, x2, y2];
  });
}

/** The picture without its things, then each of them: cut out of the very picture that was sent. */
export function answerDecomposition(
  { media, tasks }: SandboxContext,
  body: DecompositionRequest,
  request: SandboxRequest,
): SandboxReply {
  const boxes = boxesIn(body.prompt);
  const described =
    body.prompt && boxes.length === 0 ? [{ name: body.prompt, box: things[0]?.box as Box }] : things;
  const found =
    boxes.length > 0 ? boxes.map((box, index) => ({ name: `元素 ${index + 1}`, box })) : described;
  const shared = { source: media.keepSent(body.image), edge: body.size === '1K' ? 1024 : 2048 };
  const add = (wish: { box?: Box; holes?: Box[] }) =>
    media.add(request.origin, 'png', 'layer', { ...shared, ...wish });
  const background = { url: add({ holes: found.map(({ box }) => box) }), name: '背景', z_index: 0 };
  const layers = found.map(({ name, box }, index) => ({
    url: add({ box }),
    name,
    z_index: index + 1,
    bounding_box: { normalized: box },
  }));
  tasks.start(request.path, body, background.url);
  return json({ data: [background, ...layers] });
}

/** Tells what is written in a picture, for text models that can see. */
export function addLayerRoutes({ texts }: SandboxContext): void {
  texts.on(({ text, attachments }) => {
    if (!text.includes('可以单独成为图层的元素') || attachments.length === 0) return undefined;
    // Models that see count in thousandths, whatever they are asked for.
    const elements = things.map(({ name, box: [left, top, right, bottom], text: written }) => ({
      name,
      kind: written ? 'text' : 'subject',
      bbox: { left, top, right, bottom },
      ...(written && { text: written }),
    }));
    return `图中的元素如下：\n\`\`\`json\n${JSON.stringify(elements, null, 2)}\n\`\`\``;
  });
}
