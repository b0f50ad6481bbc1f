/*
 * Runs hand-written replies, requests and small stacks through the steps of a split: reading the
 * model's answer, wording the prompt, placing the pieces, landing the outcomes and punching holes.
 * Boxes are expected as left, top, right and bottom in fractions of the picture, whatever form
 * they came in. Stacks are plain records, and outcomes are applied to them one after the other, so
 * the order of the steps is part of what is checked.
 */
import { describe, expect, it } from 'vitest';
import { punchHoles } from '../pixels/layerPixels';
import { parseLayerResplitRequest, parseLayerSplitRequest } from '../requests';
import { createLayerRecord, type LayerStack } from '../stack/records';
import { awaitsPictures } from '../stack/stack';
import { landOutcome } from '../work/outcomes';
import { readAnswerBox } from './boxes';
import { promptFor } from './carryOut';
import { readElementList } from './detectElements';
import { readNativeAnswer } from './nativeSplit';
import { addPieces, placePiece } from './pieces';

/**
 * Pixel boxes below are divided by these sides: 120 of 1200 is 0.1, and 40 of 800 is 0.05.
 */
const size = { width: 1200, height: 800 };

describe('what the model answers', () => {
  it.each([
    [{ normalized: [100, 200, 500, 900] }, [0.1, 0.2, 0.5, 0.9]],
    [
      [120, 40, 60, 10],
      [0.05, 0.0125, 0.1, 0.05],
    ],
    [{ x: 0.1, y: 0.2, width: 0.3, height: 0.5 }, [0.1, 0.2, 0.4, 0.7]],
    [{ left: '120', top: 0, right: 600, bottom: 800 }, [0.1, 0, 0.5, 1]],
    [{ x: 1 }, undefined],
  ])('a box stands in one of several forms', (given, box) => {
    // The "normalized" form counts in thousandths, so 100 becomes 0.1. Corners given the wrong way
    // round are put in order: 120, 40, 60, 10 starts at 60 / 1200 = 0.05 and 10 / 800 = 0.0125.
    // Numbers in strings count too, while a lone x makes no box.
    expect(readAnswerBox(given, size)).toEqual(box);
  });

  it('layers come in their depth, then in their order', () => {
    const item = (url: string, depth?: unknown) => ({ url, z_index: depth });
    // 'a' and 'b' share depth 1, one as a string, and keep their order; 'last' has no depth and
    // goes on top. The item with a blank address and the one that isn't a record are dropped.
    const data = [item('c', 3), item('last'), item('a', '1'), item('b', 1), { url: ' ' }, 'nonsense'];
    expect(readNativeAnswer({ data }, size).map(({ image }) => image)).toEqual(['a', 'b', 'c', 'last']);
    expect(() => readNativeAnswer({ error: { message: '余额不足' } }, size)).toThrow('余额不足');
  });

  it('elements are found in any prose, once by name', () => {
    const box = [0, 0, 0.5, 0.5];
    // Just the first entry survives: the second has the same name in another case, and the third
    // has no box. The text loses its surrounding blanks.
    const list = [
      { name: 'A', kind: 'text', text: ' 字 ', bbox: box },
      { name: 'a', bbox: box },
      { name: 'b' },
    ];
    // No picture size is passed here, so these whole numbers are read as thousandths: 120 becomes
    // 0.12.
    const inThousandths = { left: 120, top: 40, right: 480, bottom: 90 };
    expect(readElementList(JSON.stringify([{ name: 'A', bbox: inThousandths }]), 8)).toMatchObject([
      { bbox: [0.12, 0.04, 0.48, 0.09] },
    ]);
    const found = readElementList(`如下：\`\`\`json\n${JSON.stringify(list)}\n\`\`\``, 8);
    expect(found).toEqual([{ name: 'A', kind: 'text', text: '字', bbox: box }]);
  });
});

it('requests keep what can be used, and are refused without it', () => {
  // The fraction of a layer, the region without width, the region of text and the blank prompt are
  // each left out without spoiling the request.
  const asked = { nodeId: 'a', imageUrl: 'b', maxLayers: 2.5, regions: [[0, 0, 0, 1], ['x']], prompt: ' ' };
  expect(parseLayerSplitRequest(asked)).toEqual({ nodeId: 'a', imageUrl: 'b' });
  // A named source layer isn't enough for mode 'one': the wish needs a name as well.
  expect(parseLayerResplitRequest({ nodeId: 'a', mode: 'one', sourceLayerId: 'b' })).toBeUndefined();
  expect(parseLayerResplitRequest({ nodeId: 'a', mode: 'one', name: ' 猫 ' })?.name).toBe('猫');
});

it('boxes that the user has marked come with what to do about the rest; a single one speaks for itself', () => {
  const [wish, box] = [{ mode: 'one', name: '猫' } as const, [0.1, 0, 0.5, 1] as const];
  // The prompt gives boxes in thousandths, so 0.1 becomes 100 and 1 becomes 1000.
  const tag = '<bbox>100 0 500 1000</bbox>';
  expect(promptFor({ ...wish, bbox: box, prompt: '猫' })).toBe(tag);
  // The dot doesn't match a line break, so this also demands that the prompt stays on one line.
  expect(promptFor({ ...wish, boxes: [box], prompt: '猫' })).toMatch(
    RegExp(`^${tag} 只拆分以上框内的元素.*补充描述：猫$`),
  );
  expect(promptFor({ ...wish, prompt: ' 猫 ' })).toBe('猫');
});

describe('where pieces lie', () => {
  it('they turn with the layer that they were in', () => {
    // Before turning, the piece's centre is at x = 0.25 + 1 × 0.5 = 0.75 and y = 0.25 + 0.5 × 0.5
    // = 0.5, which is 0.25 to the right of the parent's centre. A quarter turn brings it 0.25
    // below, to 0.5 and 0.75. The source is square, so its proportions don't alter the distance.
    const parent = { x: 0.25, y: 0.25, w: 0.5, h: 0.5, rotation: 90 };
    // The middle of its right edge comes to lie below its centre.
    const { x, y, w, h, rotation } = placePiece([0.9, 0.4, 1.1, 0.6], parent, { width: 100, height: 100 });
    expect([x + w / 2, y + h / 2, rotation]).toEqual([expect.closeTo(0.5), expect.closeTo(0.75), 90]);
  });

  it('a piece lies over what it was cut out of, which goes when nothing is left', () => {
    const parent = createLayerRecord({ name: '人', image: 'a', origin: 'ai-split', opacity: 0.5 });
    const top = createLayerRecord({ name: '字', image: 'b', origin: 'ai-split' });
    const stack: LayerStack = {
      version: 1,
      source: { image: 's', ...size },
      layers: [parent, top],
      status: 'splitting',
    };
    const wish = { mode: 'one' as const, name: '帽子', sourceLayerId: parent.id };
    const pieces = [{ image: 'hat' }, { image: 'hat 2' }];
    const names = (result: Parameters<typeof addPieces>[2]) =>
      addPieces(stack, wish, result).layers.map(({ name }) => name);
    // Pieces without names take the wish's name, numbered from the second on. Each goes directly
    // above the one before, so both stay below the layer that was already over the parent.
    expect(names({ pieces, parentImage: 'rest' })).toEqual(['人', '帽子', '帽子 2', '字']);
    expect(names({ pieces, isEmptied: true })).toEqual(['帽子', '帽子 2', '字']);
    // The parent stays in the stack here, so index 1 is the first piece. It takes over the
    // parent's opacity, which isn't part of the bitmap.
    expect(addPieces(stack, wish, { pieces }).layers[1]?.opacity).toBe(0.5);
    const named = { pieces: [{ image: 'hat', name: '草帽' }] };
    const nameIn = (change: object) => addPieces(stack, { ...wish, ...change }, named).layers[1]?.name;
    const bbox = [0, 0, 1, 1];
    // A box alone leaves the model's name in place. Only together with a prompt does the wish's
    // name win.
    expect([nameIn({ bbox }), nameIn({ bbox, prompt: '帽子' })]).toEqual(['草帽', '帽子']);
  });
});

it('a whole split replaces the layers only when its answer is there, and spares what the user has added', () => {
  const own = (name: string) => createLayerRecord({ name, image: 'b', origin: 'upload' });
  const split = (name: string) => createLayerRecord({ name, image: 'a', origin: 'ai-split' });
  const layers = [own('底纹'), split('旧'), own('标志')];
  const stack: LayerStack = { version: 1, source: { image: 's', ...size }, layers, status: 'splitting' };
  // A failure before any answer leaves the old layers untouched, and the run ends as partial.
  const refused = landOutcome(landOutcome(stack, { step: 'failure', text: '额度不足' }), {
    step: 'end',
    runId: '',
  });
  expect(refused).toMatchObject({ layers, status: 'partial' });
  const wish = { mode: 'auto' as const, name: '' };
  const answered = landOutcome(stack, { step: 'answer', wish, layers: [{ image: 'x' }, { image: 'y' }] });
  const namesIn = (stack: LayerStack) => stack.layers.map(({ name }) => name);
  // The answer removes the earlier split's layer at once, but the uploads stay. The new layers
  // then land where the old one stood, between the two uploads, and not on top.
  expect(namesIn(answered)).toEqual(['底纹', '标志']);
  const arrived = [split('人'), split('字')].map(layer => ({ step: 'layer' as const, layer }));
  expect(namesIn(arrived.reduce(landOutcome, answered))).toEqual(['底纹', '人', '字', '标志']);
});

it('a picture that comes late takes the place of its layer, and nothing is amiss any more', () => {
  const layer = (name: string) => createLayerRecord({ name, image: name, origin: 'ai-split' });
  const late = { ...layer('b'), image: '', failed: true as const, remoteImage: 'https://x/b.png' };
  const layers = [layer('a'), late, layer('c')];
  const stack: LayerStack = { version: 1, source: { image: 's', ...size }, layers, status: 'partial' };
  // The landing layer carries the id of the late one, and so replaces it in the middle instead of
  // being added. The error noted earlier doesn't keep the status from becoming ready.
  const run = [
    { step: 'again' as const },
    { step: 'layer' as const, layer: { ...layer('b'), id: late.id } },
    { step: 'end' as const, runId: '' },
  ].reduce(landOutcome, { ...stack, errors: ['b：没有下载下来'] });
  expect(awaitsPictures(stack)).toBe(true);
  expect(awaitsPictures(run)).toBe(false);
  expect(run.layers.map(({ image }) => image)).toEqual(['a', 'b', 'c']);
  expect(run).toMatchObject({ status: 'ready' });
});

it('a hole has the shape of its piece', () => {
  // One row of pixels in a single colour, with the given alphas. The alpha of pixel n is at index
  // 4n + 3, hence 3, 7, 11 and 15 below.
  const solid = (width: number, alpha: number[]) => ({
    width,
    height: 1,
    data: new Uint8ClampedArray(alpha.flatMap(value => [9, 9, 9, value])),
  });
  const image = solid(4, [255, 255, 255, 255]);
  // The hole covers the second and third pixels.
  const rect = { x: 1, y: 0, width: 2, height: 1 };
  const { pixels, isEmptied } = punchHoles(image, [{ rect, piece: solid(2, [255, 0]) }]);
  const soft = punchHoles(image, [{ rect, piece: solid(2, [255, 90]) }]);
  // Where the picture is opaque, a half-transparent piece takes nothing away, since what lies
  // behind it must still be there: alpha 90 leaves 255. Only the opaque pixel of the piece makes a
  // full hole.
  expect([7, 11].map(at => soft.pixels.data[at])).toEqual([0, 255]);
  const glass = punchHoles(solid(4, [128, 128, 128, 128]), [{ rect, piece: solid(2, [128, 64]) }]);
  // A quarter that was taken off a half leaves a third: laid over each other, they are the half again.
  expect([3, 7, 11, 15].map(at => glass.pixels.data[at])).toEqual([128, 0, 85, 128]);
  expect([3, 7, 11, 15].map(at => pixels.data[at])).toEqual([255, 0, 255, 255]);
  expect(isEmptied).toBe(false);
  // A hole without a piece clears its whole rectangle, here the entire picture.
  expect(punchHoles(image, [{ rect: { x: 0, y: 0, width: 4, height: 1 } }]).isEmptied).toBe(true);
});
