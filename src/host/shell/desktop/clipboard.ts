/*
 * Carries pictures and file lists between the system's clipboard and the host. Pictures pass
 * through a script that is evaluated in the page, as base64 text, because results returned by
 * value must fit in JSON. File lists come from a script of the system that prints a JSON array.
 */
import type { BrowserPage } from '../browser/browserPage';
import { readOutput, runPowerShell } from './run';

/** The page reads and writes pictures for the host: browsers know the clipboard of every system. */
async function inPage(page: BrowserPage, expression: string): Promise<string | undefined> {
  // `awaitPromise` waits for what the script resolves to, and `userGesture` makes it count as the
  // user's act, which browsers may demand for the clipboard.
  const { result, exceptionDetails } = await page.send<{
    result: { value?: string };
    exceptionDetails?: { exception?: { description?: string } };
  }>('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true, userGesture: true });
  // A script that throws still gets a normal reply to its command, so its failure must be looked
  // for here.
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? 'the clipboard refused');
  return result.value;
}

export async function readClipboardImage(page: BrowserPage): Promise<Uint8Array | undefined> {
  const base64 = await inPage(
    page,
    `(async () => {
      const item = (await navigator.clipboard.read()).find(({ types }) => types.includes('image/png'));
      if (!item) return undefined;
      const reader = new FileReader();
      reader.readAsDataURL(await item.getType('image/png'));
      await new Promise(resolve => { reader.onload = resolve; });
      return reader.result.slice(reader.result.indexOf(',') + 1);
    })()`,
  );
  // Undefined means that the clipboard holds no PNG.
  return base64 === undefined ? undefined : Buffer.from(base64, 'base64');
}

export async function writeClipboardImage(page: BrowserPage, png: Uint8Array): Promise<void> {
  const base64 = Buffer.from(png).toString('base64');
  // Base64 has neither quotes nor backslashes, so the text can stand in the script unescaped.
  await inPage(
    page,
    `fetch('data:image/png;base64,${base64}').then(answer => answer.blob())
      .then(blob => navigator.clipboard.write([new ClipboardItem({ 'image/png': blob })]))`,
  );
}

const macFileList = `
  ObjC.import('AppKit');
  const list = $.NSPasteboard.generalPasteboard.propertyListForType('NSFilenamesPboardType');
  JSON.stringify(ObjC.deepUnwrap(list) ?? []);
`;

/**
 * `@(...)` keeps a single file in an array; otherwise it would print as a bare string.
 */
const windowsFileList =
  "$f = Get-Clipboard -Format FileDropList -ErrorAction SilentlyContinue; if ($f) { ConvertTo-Json -Compress @($f.FullName) } else { '[]' }";

/** Linux desktops have no common form for files on the clipboard, so none are found there. */
export async function readClipboardFiles(): Promise<string[]> {
  const list =
    process.platform === 'darwin'
      ? await readOutput('osascript', ['-l', 'JavaScript', '-e', macFileList])
      : process.platform === 'win32'
        ? await runPowerShell(windowsFileList)
        : undefined;
  // Empty output, like a system without a script, reads as an empty list.
  const paths: unknown = JSON.parse(list || '[]');
  return Array.isArray(paths) ? paths.filter(path => typeof path === 'string') : [];
}
