import { credentialNames } from '@/common/settings';
import { imageToBase64Downscaled } from '@/models/media/encodeImage';
import { hostReferenceMedia } from '@/models/media/hosting';
import { pollGatewayTaskUrl, submitGatewayTask } from '@/models/tasks/gatewayTask';
import { loadCredentials, saveCredential } from '@/platform/credentials';
import { order } from '../tests/builders/paidOrder';

/** What `models.bench.ts` runs in the page. */

const key = 'sk-bench';

/** Starts the tasks and polls them all; the promise of their ends is left to run. */
export async function pollTasks(gateway: string, count: number): Promise<void> {
  const ids = await Promise.all(
    Array.from({ length: count }, (_, task) =>
      submitGatewayTask(gateway, { apiKey: key, order }, 'text-to-video', {
        model: 'wan-2.6-t2v',
        prompt: `任务 ${task}`,
      }),
    ),
  );
  for (const id of ids) void pollGatewayTaskUrl(gateway, key, id, 'video', () => {}).catch(() => {});
}

/**
 * Puts the page into the desktop edition with local files: "asset:///3.jpg" is the picture with that number, as the
 * host would serve it.
 */
export async function enterStudio(pictures: string[]): Promise<void> {
  const serve = globalThis.fetch;
  globalThis.fetch = (address, options) => {
    const place = /^asset:\/\/\/(\d+)/.exec(String(address))?.[1];
    return serve(place ? (pictures[Number(place)] as string) : address, options);
  };
  globalThis.DesktopBridge = {
    uploadToCos: async () => ({ success: true, url: 'https://cdn.test/1', key: 'k', bucket: 'b' }),
    credentials: {
      readAll: async () => ({}),
      save: async () => {},
      remove: async () => {},
      onChanged: () => () => {},
    },
  };
  await loadCredentials();
  await saveCredential(credentialNames.gatewayKey, key);
}

const addresses = Array.from({ length: 10 }, (_, place) => `asset:///${place}.jpg`);

/** What runs do with their references: compress and upload them, or send them as base64. */
export async function prepareInStudio(): Promise<void> {
  await hostReferenceMedia(addresses, { compressImage: true, kind: 'image' });
  await Promise.all(addresses.map(address => imageToBase64Downscaled(address, 1568, 0.9)));
}

/** The same pictures, drawn and encoded by a canvas of the page. */
export async function prepareOnPage(): Promise<void> {
  for (const address of addresses) {
    const bitmap = await createImageBitmap(await (await fetch(address)).blob());
    const canvas = document.createElement('canvas');
    canvas.width = 1568;
    canvas.height = 882;
    canvas.getContext('2d')?.drawImage(bitmap, 0, 0, 1568, 882);
    canvas.toDataURL('image/jpeg', 0.9);
  }
}
