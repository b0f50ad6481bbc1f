/*
 * Gives one studio input that somebody else could have made: a package, file references, addresses
 * on other ports and vector pictures that take too long to draw. Each test drives the page as a
 * user would, then checks what is on screen, in the stored document or in the requests that went
 * out. All of them share `studio`, its page and its folder, so files written by one test are still
 * there for the next. Servers started inside a test are closed when that test finishes.
 */
import { symlink, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { node } from '@tests/builders/canvas';
import { TextReader, Uint8ArrayWriter, ZipWriter } from '@zip.js/zip.js';
import { expect, onTestFinished, test } from 'vitest';
import { toAssetUrl } from '@/common/assetUrl';
import { bundleVersion, manifestEntry, packageFormat, projectEntry } from '@/projects/packages/records';
import { freePort } from './freePort';
import { newPicture } from './mediaFiles';
import {
  button,
  chooseFiles,
  exportedEntries,
  goHome,
  logIn,
  nodeOnCanvas,
  openProject,
  openProjectWith,
  patience,
  projectItem,
  readDocument,
  sandboxRequests,
} from './steps';
import { newDevice, openStudio, openWindow } from './studio';

const studio = await openStudio();
const { page, folder, userData } = studio;

/** What somebody else's project could name. */
async function privateFiles(): Promise<string[]> {
  // The same private data is reached in three ways: by its own path, through a link that ends like
  // a picture, and through a linked directory. A check of the extension or of the literal path
  // alone would let some of these pass.
  const key = join(folder, 'id_rsa');
  await writeFile(key, 'PRIVATE');
  await symlink(key, join(folder, 'disguised.png'));
  await symlink(userData, join(folder, 'shortcut'));
  const paths = [key, join(folder, 'disguised.png'), join(folder, 'shortcut/credentials.json')];
  // Four strings come back: three asset URLs and the key's bare path. The message about assets
  // that could not be packed must later show this same number.
  return [...paths.map(toAssetUrl), key];
}

test('a foreign package can’t name files of this machine; nor are private ones packed or uploaded that are named already', async () => {
  await logIn(studio);
  const secrets = await privateFiles();
  // Two dots in a name lead nowhere.
  const [picture, dotted] = [await newPicture(studio, '海边'), await newPicture(studio, 'a..b')];
  // Six references, of which two are good and four private. The node's own image repeats the
  // first, yet the export further down must hold two assets, so a picture named twice is packed
  // once.
  const urls = [picture.url, dotted.url, ...secrets];
  const nodes = [node('a', { image: picture.url, refImages: urls })];
  const zip = new ZipWriter(new Uint8ArrayWriter(), { useWebWorkers: false });
  const add = (name: string, content: object) => zip.add(name, new TextReader(JSON.stringify(content)));
  // The manifest lists no assets although the nodes name six, so nothing but the project text in
  // the package speaks for those paths.
  await add(manifestEntry, { format: packageFormat, bundleVersion, assets: [] });
  await add(projectEntry, { projectName: '别人的', nodes, connections: [] });
  await writeFile(join(folder, '别人的.cvpkg'), await zip.close());
  await chooseFiles(button(studio, '导入'), join(folder, '别人的.cvpkg'));
  await openProject(studio, '别人的');
  // The whole document is searched as one text, so a leftover path is found in whichever field it
  // stands.
  expect(JSON.stringify(await readDocument(studio))).not.toContain(folder);

  // The same nodes now go in directly, not through a package. The export therefore meets private
  // references that no import has filtered.
  await openProjectWith(studio, { nodes });
  // It goes after a few seconds, which a busy machine may need to read the package.
  const told = page.getByText(`有 ${secrets.length} 个素材未能打包`).waitFor();
  // The wait for the message is started before the export and awaited along with it. Awaited
  // afterwards, the message could already have gone.
  const [entries] = await Promise.all([exportedEntries(studio), told]);
  expect(Object.keys(entries).filter(name => name.startsWith('assets/'))).toEqual([
    expect.stringMatching(/\.png$/),
    expect.stringMatching(/\.png$/),
  ]);
  // This looks at contents, not names: a copy of the key packed under an innocent name would be
  // found as well.
  expect(Object.values(entries).join()).not.toContain('PRIVATE');

  // Tries one address by three routes: a plain fetch, the bridge's file reader and the upload. If
  // the bridge were missing, `read` and `uploaded` would be undefined, which does not equal false,
  // so the test can't pass by accident.
  const waysOut = (address: string) =>
    page.evaluate(async data => {
      const upload = {
        data,
        apiKey: 'sk-practice-0123456789abcdef',
        filename: 'a.png',
        mimeType: 'image/png',
      };
      return {
        served: (await fetch(data)).ok,
        read: (await DesktopBridge?.readAssetFile?.(data))?.success,
        uploaded: (
          await DesktopBridge?.uploadToCos?.({ ...upload, fileType: 'image', category: 'reference' })
        )?.success,
      };
    }, address);
  for (const secret of secrets) {
    expect(await waysOut(secret), secret).toEqual({ served: false, read: false, uploaded: false });
  }
  // This must come before the next call, which really uploads a picture.
  expect(await sandboxRequests(studio, '/storage/')).toEqual([]);
  // The counterpart: the same helper succeeds by all three routes with a good picture, so the
  // refusals above are due to the paths and not to a broken call.
  expect(await waysOut(picture.url)).toEqual({ served: true, read: true, uploaded: true });
});

// Each row gives a title, a function that opens the page and whether the page can reach another
// port at all. The second window is opened only when its own case runs.
test.each([
  ['a browser of the user’s', async () => page, true],
  // No other port exists for it.
  ['the studio’s own window', async () => (await openWindow(await newDevice(studio.sandbox))).page, false],
])('in %s, no other port learns the secret', async (_, open, isReached) => {
  const heard: { cookie?: string; authorization?: string }[] = [];
  const listener = createServer(({ headers: { cookie, authorization } }, response) => {
    heard.push({ cookie, authorization });
    response.writeHead(404).end();
  });
  const port = await freePort();
  listener.listen(port, '127.0.0.1');
  onTestFinished(() => void listener.close());

  // Browsers keep cookies by host name and not by port, so a cookie for this host would be sent to
  // the listener too. A picture and a fetch with credentials are both tried; their failures are
  // swallowed, because only the request headers matter.
  await (await open()).evaluate(async address => {
    await Object.assign(new Image(), { src: `${address}/a.png` })
      .decode()
      .catch(() => {});
    await fetch(address, { mode: 'no-cors', credentials: 'include' }).catch(() => {});
  }, `http://tavrel.localhost:${port}`);
  // Without this check the next one would also pass in the first case if no request had arrived.
  expect(heard.length > 0).toBe(isReached);
  expect(heard.filter(({ cookie, authorization }) => cookie || authorization)).toEqual([]);
});

const vector = (content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9">${content}</svg>`;

/** Ten of ten of ten… rectangles: a browser that begins to draw them never ends. */
function endlessPicture(): string {
  const uses = (from: number) => `<use href="#g${from}"/>`.repeat(10);
  // Group g1 uses g0 ten times, g2 uses g1 ten times, and so on. Drawing g12 thus means 10^12
  // rectangles, from a text with only 121 `use` elements.
  const groups = Array.from({ length: 12 }, (_, at) => `<g id="g${at + 1}">${uses(at)}</g>`).join('');
  return vector(`<defs><g id="g0"><rect width="9" height="9"/></g>${groups}</defs><use href="#g12"/>`);
}

test('a picture made to be drawn for hours and fields of the wrong type harm neither canvas nor home', async () => {
  await writeFile(join(folder, 'endless.svg'), endlessPicture());
  // The casts to `never` let values through that the types forbid, as a file from elsewhere could
  // hold them. The id `constructor` is also a name that plain objects inherit, so a careless
  // lookup by id would find something that is no node.
  const name = await openProjectWith(studio, {
    nodes: [
      node('wrong', { video: 5, prompt: 7, errorMessage: 404, status: 'error' } as never),
      node('constructor', { audio: 1 } as never),
      node('endless', { image: toAssetUrl(join(folder, 'endless.svg')) }),
    ],
  });
  await nodeOnCanvas(studio, 'wrong').waitFor();
  await nodeOnCanvas(studio, 'endless').getByText('图片无法显示').waitFor({ timeout: 60_000 });
  await goHome(studio);
  await page.reload();
  await projectItem(studio, name).waitFor();
});

test('nor does one at a web address, whatever it calls itself, or one that is dropped; sound ones are shown', async () => {
  const green = vector('<rect width="9" height="9" fill="#0f0"/><text y="5">字</text>');
  // The address decides the answer: `open` adds the header that lets other origins read it,
  // `endless` selects the heavy picture. The type is SVG even where the name ends in .png.
  const site = createServer(({ url = '' }, response) => {
    response.writeHead(200, {
      'Content-Type': 'image/svg+xml',
      ...(url.includes('open') && { 'Access-Control-Allow-Origin': '*' }),
    });
    response.end(url.includes('endless') ? endlessPicture() : green);
  });
  const port = await freePort();
  site.listen(port, '127.0.0.1');
  onTestFinished(() => void site.close());
  const at = (path: string) => `http://127.0.0.1:${port}/${path}`;
  // The order counts: the first two are sound, the last two endless, and the slices below rely on
  // it. They are laid out two by two, so place 3 lands at [320, 320].
  const paths = ['green-open', 'green', 'endless-open.png', 'endless.png'];
  await openProjectWith(studio, {
    nodes: paths.map((path, place) =>
      node(path, { image: at(path) }, { at: [(place % 2) * 320, place < 2 ? 0 : 320] }),
    ),
  });
  const width = (id: string) =>
    nodeOnCanvas(studio, id)
      .locator('img')
      .first()
      .evaluate((image: HTMLImageElement) => image.naturalWidth);
  // `naturalWidth` is 0 until a picture has loaded, so the poll also waits for the loading.
  for (const path of paths.slice(0, 2)) await expect.poll(() => width(path), patience).toBeGreaterThan(9);
  for (const path of paths.slice(2)) {
    await nodeOnCanvas(studio, path).getByText('图片无法显示').waitFor({ timeout: 60_000 });
  }

  const drop = (text: string) =>
    page.evaluate(text => {
      const dataTransfer = new DataTransfer();
      dataTransfer.items.add(new File([text], '图.svg', { type: 'image/svg+xml' }));
      // The event has to bubble, or handlers above the pane would not hear it.
      const init = { dataTransfer, clientX: 700, clientY: 600, bubbles: true, cancelable: true };
      document.querySelector('.react-flow__pane')?.dispatchEvent(new DragEvent('drop', init));
    }, text);
  await drop(endlessPicture());
  await page.getByText('「图.svg」已损坏或格式不受支持').waitFor({ timeout: 60_000 });
  await drop(green);
  // The document is read anew at each poll, since the node gets its final status some time after
  // the drop.
  const dropped = async () =>
    (await readDocument(studio)).nodes.find(({ data }) => 'fileName' in data && data.status === 'success');
  await expect.poll(dropped, patience).toBeTruthy();
  await expect.poll(async () => width((await dropped())?.id ?? ''), patience).toBeGreaterThan(9);
});
