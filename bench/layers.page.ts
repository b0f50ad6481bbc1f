import { flattenLayerStack } from '@/workbenches/layers/stack/drawStack';
import { createLayerRecord } from '@/workbenches/layers/stack/records';

/** What `layers.bench.ts` runs in the page. */

let files: string[] = [];

/** The reference has the files at hand too. */
export async function keepFiles(addresses: string[]): Promise<void> {
  files = await Promise.all(
    addresses.map(async address => URL.createObjectURL(await (await fetch(address)).blob())),
  );
}

/** Layers that fill the picture become one PNG. */
export async function flatten(width: number, height: number): Promise<void> {
  const layers = files.map(image => createLayerRecord({ name: image, image, origin: 'ai-split' }));
  const source = { image: '', width, height };
  await flattenLayerStack({ version: 1, source, layers, status: 'ready' });
}
