import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/** Runs JavaScript for Automation, the system's own scripting, with arguments apart from the script's text. */
async function runScript(script: string, ...args: string[]): Promise<string> {
  const { stdout } = await promisify(execFile)('osascript', ['-l', 'JavaScript', '-e', script, ...args], {
    timeout: 10_000,
  });
  return stdout.trim();
}

const putImage = `
  ObjC.import('AppKit');
  function run([path, format]) {
    const item = $.NSPasteboardItem.alloc.init;
    item.setDataForType($.NSData.dataWithContentsOfFile(path), format);
    item.setStringForType($.NSURL.fileURLWithPath(path).absoluteString, 'public.file-url');
    const pasteboard = $.NSPasteboard.generalPasteboard;
    pasteboard.clearContents;
    return pasteboard.writeObjects($.NSArray.arrayWithObject(item));
  }
`;

const readFileUrl = `
  ObjC.import('AppKit');
  ObjC.unwrap($.NSPasteboard.generalPasteboard.stringForType('public.file-url')) ?? '';
`;

/** Puts a picture on the clipboard under its own format, with the address of its file. */
export async function putImageFile(path: string, format: string): Promise<void> {
  const answer = await runScript(putImage, path, format);
  if (answer !== 'true') throw new Error(`osascript 写剪贴板返回 ${answer}`);
}

/** The address of the file on the clipboard, or an empty text. */
export function clipboardFileUrl(): Promise<string> {
  return runScript(readFileUrl);
}
