import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { findChromium, macBrowsers } from '../../systemPrograms.mjs';
import { readOutput } from '../desktop/run';

const describeDefault = `
  ObjC.import('AppKit');
  const address = $.NSURL.URLWithString('https://localhost');
  const path = $.NSWorkspace.sharedWorkspace.URLForApplicationToOpenURL(address).path;
  JSON.stringify({ path: path.js, id: $.NSBundle.bundleWithPath(path).bundleIdentifier.js });
`;

/** The application that opens links on this Mac, if it can be told. */
export async function macDefaultBrowser(): Promise<{ path: string; id: string } | undefined> {
  const answer = await readOutput('osascript', ['-l', 'JavaScript', '-e', describeDefault]).catch(
    () => undefined,
  );
  return answer ? JSON.parse(answer) : undefined;
}

/**
 * The browser that shows the studio. macOS takes all windows of one browser for one program, so there it isn't the one
 * in which the user browses, if another is installed. The profile stays with its browser: an older one may not read what
 * a newer one has written.
 */
export async function findStudioBrowser(
  profile: string,
  platform = process.platform,
  installed = macBrowsers.filter(existsSync),
): Promise<string | undefined> {
  const [first] = installed;
  if (platform !== 'darwin' || process.env.TAVREL_BROWSER || !first) return findChromium();
  const note = join(profile, 'studio-browser');
  const noted = existsSync(note) ? readFileSync(note, 'utf8') : undefined;
  if (noted && installed.includes(noted)) return noted;
  const usual = installed.length > 1 && !existsSync(profile) ? await macDefaultBrowser() : undefined;
  const chosen = installed.find(path => !usual || !path.startsWith(`${usual.path}/`)) ?? first;
  mkdirSync(profile, { recursive: true });
  writeFileSync(note, chosen);
  return chosen;
}
