/*
 * Checks the viewport in a real browser, with pointer events sent to the canvas and with the
 * pixels of captured pictures. Before each test the scene is reduced to a grey box at the origin
 * on plain red, without ground, so that a pixel's colour tells whether it shows the box. The
 * helpers send a pointer event, decode a picture and measure the columns that the box covers.
 * Tests change the store directly and poll, as the canvas follows in later frames.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { DeskActions } from '../panels/topBar/DeskActions';
import { captureViewport, type ViewportCaptureShot } from '../store/bindings';
import { director, useDirectorStore } from '../store/director';
import { DirectorViewport } from './DirectorViewport';

const size = { width: 1000, height: 600 };
/**
 * A function, so that each call reads the present state and not a copy from the start.
 */
const desk = useDirectorStore.getState;
const boxPosition = () => desk().project.objects.find(({ kind }) => kind === 'prop')?.transform.position;

function send(type: string, x: number, y: number, buttons: number) {
  const canvas = document.querySelector('canvas') as HTMLCanvasElement;
  const { left, top } = canvas.getBoundingClientRect();
  // Browsers report -1 for a move, as no button changes with it. `buttons` tells which are held.
  const button = type === 'pointermove' ? -1 : 0;
  const at = { clientX: left + x, clientY: top + y, button, buttons, pointerId: 1, bubbles: true };
  canvas.dispatchEvent(new PointerEvent(type, at));
}

async function pixelsOf(shot?: Pick<ViewportCaptureShot, 'dataUrl'>): Promise<ImageData> {
  const picture = await createImageBitmap(await readAddressBlob(shot?.dataUrl ?? '', 'image/jpeg'));
  const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d');
  if (!context) throw new Error('No canvas');
  context.drawImage(picture, 0, 0);
  return context.getImageData(0, 0, picture.width, picture.height);
}

beforeEach(async () => {
  // Pointers that are made up can't be captured.
  HTMLCanvasElement.prototype.setPointerCapture = () => {};
  HTMLCanvasElement.prototype.releasePointerCapture = () => {};
  await page.viewport(size.width, size.height);
  director.releaseScopedScene();
  director.deleteObjectsByIds(['char_default_a']);
  director.addGeometryPrimitive('box');
  // Relies on the new box being selected.
  director.updateObjectTransform(desk().selectedObjectId ?? '', { position: [0, 0, 0] });
  director.updateScene({ backgroundColor: '#ff0000', showGround: false });
  await render(
    <div style={{ position: 'fixed', inset: 0 }}>
      <DirectorViewport />
    </div>,
  );
  await expect.poll(() => document.querySelector('canvas')?.clientWidth).toBe(size.width);
  // The names are written while a frame is drawn, so the first span shows that the scene is being
  // drawn.
  await expect.poll(() => document.querySelectorAll('[class*=labels] span').length).toBeGreaterThan(0);
});

afterEach(() => director.releaseScopedScene());

test('an object is dragged over the ground in one step', async () => {
  const steps = desk().undoStack.length;
  // Beside its handles.
  send('pointerdown', 415, 350, 1);
  // Several moves, all of which have to end up in a single undo step.
  for (const way of [10, 40, 80]) send('pointermove', 415 + way, 350, 1);
  send('pointerup', 495, 350, 0);
  // With 0 digits the x may be off by 0.5, so this only checks that the box moved to the right by
  // roughly that much. The z may be off by 0.05.
  expect(boxPosition()).toEqual([expect.closeTo(0.7, 0), 0, expect.closeTo(0, 1)]);
  expect(desk()).toMatchObject({ undoBatchDepth: 0, undoStack: { length: steps + 1 } });
});

test('an object that goes away while its handles are held ends the step', async () => {
  // Its middle, where the handles can be held without an axis.
  await expect
    .poll(() => {
      // The move lets the handles notice the pointer before the press. Both are repeated until the
      // press opens an undo batch, since the handles may not be ready at first.
      send('pointermove', 460, 435, 0);
      send('pointerdown', 460, 435, 1);
      return desk().undoBatchDepth;
    })
    .toBe(1);
  // No pointerup is sent, so it is the removal that has to close the batch.
  director.deleteSelectedObject();
  await expect.poll(() => desk().undoBatchDepth).toBe(0);
});

/** The columns that show something grey, which lies on red. */
function columnsOf({ width, data }: ImageData): number[] {
  const columns = new Set<number>();
  // Each pixel takes four bytes, and red has next to no green. In a picture 1920 wide, byte 8000
  // starts pixel 2000, which is in column 80. Without any match the result is [Infinity,
  // -Infinity].
  for (let at = 0; at < data.length; at += 4) if ((data[at + 1] ?? 0) > 60) columns.add((at / 4) % width);
  return [Math.min(...columns), Math.max(...columns)];
}

test('a camera takes the same picture whatever stands beside the view', async () => {
  director.setViewMode('camera');
  director.setViewportAspectRatio('16:9');
  const take = async () => columnsOf(await pixelsOf((await captureViewport({ preset: 'current' }))[0]));
  // The outermost columns of the box. Around the middle of a picture 1920 wide they add up to
  // about 1920, like 800 and 1120.
  const [left = 0, right = 0] = await take();
  // In the middle, as wide as a lens of 50° sees one metre from here.
  expect(left + right).toBeCloseTo(1920, -1);
  // Gives the frame more room, so the same picture now has another size on the screen. The poll
  // waits for that before the next one is taken.
  director.setViewportPanelsCollapsed(true);
  await expect
    .poll(() => document.querySelector('[aria-label="视口画幅框"]')?.clientWidth)
    .toBeGreaterThan(500);
  // A precision of -0.7 allows a difference of 10^0.7 / 2, about 2.5 pixels.
  expect(await take()).toEqual([expect.closeTo(left, -0.7), expect.closeTo(right, -0.7)]);
});

test('a picture holds exactly what the frame encloses, without handles and grid', async () => {
  director.setViewportAspectRatio('16:9');
  const [shot] = await captureViewport({ preset: 'current' });
  const { width, height, data: pixels } = await pixelsOf(shot);
  expect([width, height]).toEqual([1920, 1080]);
  // The first pixel is the background. Dividing by 16 leaves room for JPEG's losses: 248 to 255
  // give 16, and values below 8 give 0.
  expect([...pixels].slice(0, 3).map(channel => Math.round(channel / 16))).toEqual([16, 0, 0]);
  // The handles have green arrows; the box is grey.
  const isGreen = (at: number) => (pixels[at + 1] ?? 0) > (pixels[at] ?? 0) + 40;
  // Only every fourth index is tested, as the comparison needs a pixel's red byte and the green
  // one after it.
  expect([...pixels.keys()].filter(at => at % 4 === 0 && isGreen(at))).toEqual([]);
});

test('a connected photo stands behind the scene as a lens has seen it, and no picture is taken before', async () => {
  const photo = new OffscreenCanvas(1600, 900);
  const context = photo.getContext('2d');
  if (!context) throw new Error('No canvas');
  // Four upright stripes, each 400 wide. The outer ones differ, so a mirrored, cropped or missing
  // photo shows at the picture's edges.
  for (const [index, color] of ['#00f', '#000', '#000', '#fff'].entries()) {
    context.fillStyle = color;
    context.fillRect(index * 400, 0, 400, 900);
  }
  const url = URL.createObjectURL(await photo.convertToBlob());
  const backdrop = { kind: 'panorama', fileName: '', name: '', projectionMode: 'backdrop', url } as const;
  let arrive = () => {};
  const arrival = new Promise<void>(resolve => {
    arrive = resolve;
  });
  const fetchNow = window.fetch;
  // Holds back all requests until `arrive` is called, so that the loading state lasts long enough
  // to be checked. `fetchNow` was kept before, as the stub would otherwise call itself.
  vi.stubGlobal('fetch', (...request: Parameters<typeof fetch>) => arrival.then(() => fetchNow(...request)));
  onTestFinished(() => void vi.unstubAllGlobals());
  director.addImportedAsset(backdrop);
  director.setViewportAspectRatio('16:9');
  await render(
    <div style={{ position: 'fixed' }}>
      <DeskActions onClose={() => {}} />
    </div>,
  );
  const button = page.getByRole('button', { name: '截图', exact: true });
  // While the photo is on its way, the button must not take a picture.
  await expect.element(button).toBeDisabled();
  await expect.element(page.getByText('场景加载中…')).toBeVisible();
  arrive();
  const take = async () => {
    const captures = () => desk().project.cameras[0]?.captures ?? [];
    const { length } = captures();
    await button.click();
    // Pictures are added to the first camera's list, so a list that is longer by one means that
    // this click's picture has arrived.
    await expect.poll(() => captures().length, { timeout: 20_000 }).toBe(length + 1);
    return captures().at(-1);
  };
  const { width, data } = await pixelsOf(await take());
  // The red, green and blue of a pixel in row 40, near the top and so away from the box.
  const at = (x: number) => [...data.slice((width * 40 + x) * 4, (width * 40 + x) * 4 + 3)];
  // Steps of 32 absorb JPEG's losses: 255 / 32 rounds to 8, so blue is [0, 0, 8] and white [8, 8,
  // 8].
  const corners = [at(20), at(1900)].map(color => color.map(channel => Math.round(channel / 32)));
  expect(corners).toEqual([
    [0, 0, 8],
    [8, 8, 8],
  ]);
  // One that can't be loaded isn't waited for.
  director.addImportedAsset({ ...backdrop, url: 'blob:gone' });
  await take();
});

test('a ring of views through a camera that looks down stands upright', async () => {
  const id = director.addCameraShot({ fov: 40, position: [0, 5, 5], target: [0, 0.5, 0] });
  director.setActiveCamera(id);
  director.setViewMode('camera');
  const shownFov = async () => (await captureViewport({ preset: 'current' }))[0]?.meta.fov;
  // Waits until captures use the new camera before the ring is taken.
  await expect.poll(shownFov).toBe(40);
  const shots = await captureViewport({ preset: 'four' });
  // The box looks the same from all sides. It lies on red.
  const widths = await Promise.all(
    shots.map(async shot => {
      const [left = 0, right = 0] = columnsOf(await pixelsOf(shot));
      return right - left;
    }),
  );
  // The box must really be in the picture before equal widths say something.
  expect(widths[0]).toBeGreaterThan(50);
  for (const width of widths) expect(Math.abs(width - (widths[0] ?? 0))).toBeLessThan(4);
});

test("a camera's own picture shows what it sees, also from the director's view", async () => {
  const cameraId = director.addCameraShot({ fov: 40, position: [3, 2, 5], target: [0.5, 0.5, 0] });
  const take = async (source: 'camera-panel' | 'capture-panel') => {
    const [shot] = await captureViewport({ preset: 'current', source, cameraId });
    // The angle and the box's columns together stand for the view, which is easier to compare than
    // whole pictures.
    return { fov: shot?.meta.fov, box: columnsOf(await pixelsOf(shot)) };
  };
  director.setViewMode('director');
  const free = await take('capture-panel');
  const own = await take('camera-panel');
  director.setActiveCamera(cameraId);
  director.setViewMode('camera');
  // The camera's own picture, taken from the director's view, has to match the one taken while
  // looking through it. It is polled because the viewport follows the switch later.
  await expect.poll(() => take('capture-panel')).toEqual(own);
  // If both views were alike, the match above would prove nothing.
  expect(own).not.toEqual(free);
});
