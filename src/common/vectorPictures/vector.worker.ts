import { initWasm, Resvg } from '@resvg/resvg-wasm';
import wasm from '@resvg/resvg-wasm/index_bg.wasm?url';
import { answerWorkerJobs } from '../workerJob';
import { bitmapSide } from './toBitmap';

answerWorkerJobs(async (picture: Blob) => {
  const text = await picture.text();
  // A browser lends its fonts to nobody.
  if (/<([\w-]+:)?text[\s>]/.test(text)) throw new Error('矢量图含有文字，请先另存为 PNG');
  await initWasm(fetch(wasm));
  const { width, height } = new Resvg(text);
  const drawing = new Resvg(text, {
    fitTo: { mode: width < height ? 'height' : 'width', value: bitmapSide },
  });
  const png = drawing.render().asPng() as Uint8Array<ArrayBuffer>;
  return { result: new Blob([png], { type: 'image/png' }) };
});
