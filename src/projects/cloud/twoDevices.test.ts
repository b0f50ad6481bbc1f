import { node } from '@tests/builders/canvas';
import { answering, createCloud, createDevice } from '@tests/builders/syncDevices';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { toAssetUrl } from '@/common/assetUrl';
import { sha256OfText } from '@/common/contentHash';
import { buildProjectsIndex, mergeProjectsIndex } from '@/storage/projects/projectsIndex';
import type { ProjectListEntry, ProjectsIndex } from '@/storage/projects/records';
import { newProjectId } from '../names';

type Cloud = ReturnType<typeof createCloud>;
type Device = ReturnType<typeof createDevice>;

interface Made {
  pictures: string[];
  editedAt: number;
  chosenCover?: string;
}

/** As the browser edition saves: into the cloud, and its list with it. */
async function addPictureInBrowser({ transport, views }: Cloud, id: string, hash: string, at: number) {
  const view = views.get(id);
  if (!view) return expect.unreachable();
  const body = JSON.parse(view.bodyKey);
  const nodes = [...body.nodes, node(hash, { image: toAssetUrl(hash) })];
  const index = (await transport.getIndex()) as { data: { items: { body: ProjectsIndex }[] } };
  const known = index.data.items[0]?.body ?? buildProjectsIndex([], [], []);
  const listed = known.projects.find(entry => entry.id === id);
  const thumbnail = listed?.coverPinned ? listed.thumbnail : toAssetUrl(hash);
  await transport.push(id, {
    json: new TextEncoder().encode(JSON.stringify({ ...body, nodes, timestamp: at })),
    baseRev: view.rev,
    name: view.name,
    thumbnailHash: thumbnail?.slice('asset://'.length) ?? null,
    hashes: [],
    beforeCommit: async () => {},
  });
  const blank = { id, name: view.name, nodeCount: 0, systemId: '' };
  const entry: ProjectListEntry = { ...blank, ...listed, lastModified: at, thumbnail };
  await transport.putIndex(mergeProjectsIndex(known, buildProjectsIndex([entry], [], [])));
}

/** Numbers between 0 and 1, the same for the same seed. */
function dice(seed: number) {
  let state = seed * 2654435761;
  return () => {
    state = (Math.imul(state ^ (state >>> 15), 2246822519) + 374761393) | 0;
    return ((state ^ (state >>> 13)) >>> 0) / 2 ** 32;
  };
}

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

test.each(Array.from({ length: 12 }, (_, seed) => seed + 1))(
  'after a week of mornings and evenings both devices have all projects, in their order, with their covers (%i)',
  async seed => {
    const roll = dice(seed);
    const cloud = createCloud();
    const devices = [createDevice(cloud), createDevice(cloud)];
    const made = new Map<string, Made>();
    let clock = Date.now();
    const anyProject = () => [...made.keys()][Math.floor(roll() * made.size)] ?? '';

    async function sitDownAt(device: Device) {
      device.upload();
      await device.sync.refreshAll(true);
      const listed = await device.sync.listCloud();
      for (const entry of listed.ok ? listed.data : [])
        if (!entry.bound) await device.sync.download(entry, answering('cancel'));
    }

    async function work(device: Device | undefined) {
      const isNew = made.size === 0 || (device !== undefined && roll() < 0.2);
      const id = isNew ? newProjectId() : anyProject();
      if (device) await device.local.withLock(id, () => workOn(id, device, isNew));
      else await workOn(id, device, isNew);
    }

    function chooseCover(device: Device, id: string, cover: string) {
      device.local.upsert({ id, thumbnail: toAssetUrl(cover), coverPinned: true, metaAt: ++clock });
      device.sync.onLocalSaved(id);
    }

    async function workOn(id: string, device: Device | undefined, isNew: boolean) {
      const known = made.get(id);
      const first = known?.pictures[0];
      // At the home, which may not have fetched the newest version yet.
      if (device && known && first && roll() < 0.1) {
        chooseCover(device, id, first);
        made.set(id, { ...known, chosenCover: first });
      }
      if (!isNew) await device?.sync.beforeOpen(id, true);
      // To look at a project is no work on it.
      if (!isNew && roll() < 0.4) return;
      const [hash, at] = [await sha256OfText(`${seed} ${++clock}`), clock];
      if (device) await device.addPicture(id, hash, at);
      else await addPictureInBrowser(cloud, id, hash, at);
      if (isNew) await device?.sync.syncToCloud(id, answering('cancel'));
      const before = made.get(id);
      const chosenCover = device && roll() < 0.1 ? hash : before?.chosenCover;
      made.set(id, { pictures: [...(before?.pictures ?? []), hash], editedAt: at, chosenCover });
      if (device && chosenCover === hash) chooseCover(device, id, hash);
    }

    for (let session = 0; session < 14; session++) {
      const device = devices[session % 2] as Device;
      await sitDownAt(device);
      for (let task = 0; task < 4; task++) await work(device);
      // Whoever is in a hurry leaves before the last pictures are uploaded.
      if (roll() < 0.5) device.upload();
      await device.sync.flush(1000);
      if (roll() < 0.2) await work(undefined);
    }

    const newestFirst = [...made].sort(([, a], [, b]) => b.editedAt - a.editedAt);
    for (const device of devices) {
      await sitDownAt(device);
      for (const id of made.keys()) await device.local.withLock(id, () => device.sync.beforeOpen(id, true));
      const listed = device.local.list().toSorted((a, b) => b.lastModified - a.lastModified);
      expect(listed.map(({ id, thumbnail }) => [id, thumbnail, device.picturesOf(id)])).toEqual(
        newestFirst.map(([id, { pictures, chosenCover }]) => [
          id,
          toAssetUrl(chosenCover ?? pictures.at(-1) ?? ''),
          pictures,
        ]),
      );
      expect(device.choose).not.toHaveBeenCalled();
    }
  },
);
