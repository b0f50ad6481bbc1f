/** The built studio with its host: what pushing a large project to the cloud costs the page. */

import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { connect, node } from '@tests/builders/canvas';
import { button, chooseFiles, logIn, menuRow, projectItem, sandboxRequests } from '@tests/journeys/steps';
import sharp from 'sharp';
import { toAssetUrl } from '@/common/assetUrl';
import { wait } from '@/common/async';
import { longestTask } from '../longestTask';
import { printVerdict } from '../measure';
import { startStudio } from '../studio';

const name = '大项目';
const pictures = 250;
const prompt = '一位宇航员站在红色的沙丘上，远处是双子落日，电影感光线，35mm 胶片，浅景深。'.repeat(3);

/**
 * Writes the pictures and a project.json into the folder and returns the JSON's path, which is
 * then handed to the import button. The nodes name their pictures by local path and asset URL, so
 * the files must stay in place until the pushes are over.
 */
async function writeProject(folder: string): Promise<string> {
  // Wraps around: node 250 gets 0.png again, so 5,000 nodes use each of the 250 files 20 times.
  const pictureAt = (place: number) => join(folder, `${place % pictures}.png`);
  for (let r = 0; r < pictures; r++) {
    // The red channel is the picture's number, which gives every file a colour of its own. That
    // works only while there are at most 256 pictures.
    const background = { r, g: 90, b: 160 };
    await sharp({ create: { width: 64, height: 36, channels: 3, background } }).toFile(pictureAt(r));
  }
  const nodes = Array.from({ length: 5000 }, (_, place) => {
    const localFilePath = pictureAt(place);
    const image = toAssetUrl(localFilePath);
    // A grid of 100 columns with a step of 400: node 250 stands in column 50 of row 2, at [20000,
    // 800].
    const at: [number, number] = [(place % 100) * 400, Math.floor(place / 100) * 400];
    return node(
      `n${place}`,
      { mode: 'IMAGE', status: 'success', prompt, image, images: [image], localFilePath },
      { at },
    );
  });
  // The first 5,000 edges link each node to the next, with n4999 going back to n0. The other 3,000
  // skip one node: place 5000 gives n0 to n2. So no pair occurs twice.
  const connections = Array.from({ length: 8000 }, (_, place) =>
    connect(`n${place % 5000}`, `n${(place + 1 + Math.floor(place / 5000)) % 5000}`),
  );
  const file = join(folder, 'project.json');
  await writeFile(file, JSON.stringify({ projectName: name, nodes, connections }));
  return file;
}

export async function measureProjectPush(): Promise<void> {
  const { folder, sandbox, host, browser, stop } = await startStudio();
  try {
    const studio = { sandbox, page: await browser.newPage() };
    await studio.page.goto(await host.address());
    await logIn(studio);
    await chooseFiles(button(studio, '导入'), await writeProject(folder));
    const card = projectItem(studio, name);

    // The sandbox's log has an end, so the pushes are told apart by their time.
    async function push(row: string) {
      await card.hover({ timeout: 120_000 });
      await card.getByRole('button', { name: '云端同步' }).click();
      await menuRow(studio, row).waitFor();
      // Taken just before the click, so that the commit of an earlier push doesn't end the wait
      // for this one.
      const startedAt = Date.now();
      const isCommitted = async () =>
        (await sandboxRequests(studio)).some(({ path, at }) => at >= startedAt && path.endsWith('/commit'));
      // The trace starts once the menu is open and lasts until the commit has arrived and the card
      // shows its state, so opening the menu doesn't count.
      return longestTask(studio.page, async () => {
        await menuRow(studio, row).click();
        while (!(await isCommitted())) {
          if (Date.now() - startedAt > 180_000) throw new Error('The project was never pushed.');
          await wait(100);
        }
        await card.getByText(/已同步|上传中/).waitFor();
      });
    }
    const first = await push('同步到云端');
    // The arguments are awaited from left to right, so the second retry starts after the first has
    // ended. The slower of the two counts.
    const later = Math.max(await push('重试同步'), await push('重试同步'));
    printVerdict(
      `library: pushing 5,000 nodes, 8,000 edges and ${pictures} pictures holds the page for ${Math.round(first)} ms ` +
        `at a time, and for ${Math.round(later)} ms in later pushes (limit 50 ms, on the thread's own clock)`,
      Math.max(first, later) <= 50,
    );
  } finally {
    await stop();
  }
}
