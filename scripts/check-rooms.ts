import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, posix, relative, sep } from 'node:path';
import { oneSidedEvents, type Source, uncalledNames } from './loose-ends';
import { refusal, roomOf, startsByItself, workbenchRefusal } from './rooms';

const source = join(import.meta.dirname, '..', 'src');
const importPattern =
  /^\s*(?:import|export)\s+(type\s)?(?:[^'"`;]*?\sfrom\s*)?['"]([^'"]+)['"]|\bimport\(\s*['"]([^'"]+)['"]\s*\)/gm;

function pathInSource(file: string, specifier: string): string | undefined {
  if (specifier.startsWith('@/')) return specifier.slice(2);
  if (specifier.startsWith('.')) return posix.join(posix.dirname(file), specifier);
  return undefined;
}

const faults: string[] = [];
/** Without their endings. Workers and pages are named in other ways than by imports. */
const named = new Set<string>();
const needed: string[] = [];
const sources: Source[] = [];
const withoutEnding = (file: string) => file.replace(/\.tsx?$/, '');

for (const entry of readdirSync(source, { recursive: true, withFileTypes: true })) {
  if (!entry.isFile() || !/\.tsx?$/.test(entry.name)) continue;
  const full = join(entry.parentPath, entry.name);
  const file = relative(source, full).split(sep).join('/');
  const from = roomOf(file);
  if (!from) {
    faults.push(`src/${file}: stands in no room (scripts/rooms.ts lists them)`);
    continue;
  }
  const text = readFileSync(full, 'utf8');
  if (!/\.(test|d)\.tsx?$/.test(file)) {
    for (const [, specifier = ''] of text.matchAll(/['"]((?:@|\.{1,2})\/[^'"?]+)/g))
      named.add(withoutEnding(pathInSource(file, specifier) ?? ''));
    sources.push({ file, text, code: text.replace(/\/\*.*?\*\/|(?<![:'"`])\/\/[^\n]*/gs, '') });
    // What declares for others is there without an import.
    if (!startsByItself.includes(file) && !/^declare module /m.test(text)) needed.push(file);
  }
  for (const match of text.matchAll(importPattern)) {
    const target = pathInSource(file, match[2] ?? match[3] ?? '');
    const to = target && roomOf(target);
    const reason = to && (refusal(from, to, match[1] !== undefined) ?? workbenchRefusal(file, target));
    if (!reason) continue;
    const line = text.slice(0, match.index + match[0].length).split('\n').length;
    faults.push(`${relative(dirname(source), full)}:${line}: ${reason}`);
  }
}

for (const file of needed) {
  if (!named.has(withoutEnding(file)))
    faults.push(`src/${file}: nobody imports it. Is a line missing in the list or entry that it belongs to?`);
}

faults.push(...uncalledNames(sources), ...oneSidedEvents(sources));

if (faults.length > 0) {
  console.error(faults.join('\n'));
  process.exit(1);
}
console.log('Every room imports only what stands before it, and is needed.');
