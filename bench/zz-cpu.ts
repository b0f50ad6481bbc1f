/*
 * Compares the CPU time that Chromium spends up to the first contentful paint of a tiny page, with
 * and without one extra switch. Each run starts a browser, waits for the paint, adds up the time
 * of its whole process tree and stops it. Runs with the same switches share a profile folder,
 * which is removed at the end.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { attachToPage, type TargetInfo } from '/work/host/src/host/shell/browser/browserPage';
import { pageSwitches, startBrowser } from '/work/host/src/host/shell/browser/browserProcess';
import { findChromium } from '/work/host/src/host/systemPrograms.mjs';
import { readdirSync, readFileSync } from 'node:fs';
/**
 * Answers milliseconds, taking 100 clock ticks to the second. Fields are counted from behind the
 * last ")", since a program's name may hold spaces and brackets: 1 is the parent, 11 to 14 are
 * user and system time, own and of children already waited for.
 */
function cpu(root: number): number {
  const all = new Map<number, [number, number]>();
  // A process may end between the listing and the reading; it is then left out.
  for (const d of readdirSync('/proc')) if (/^\d+$/.test(d)) try { const t = readFileSync('/proc/'+d+'/stat','utf8'); const f = t.slice(t.lastIndexOf(')')+2).split(' '); all.set(Number(d), [Number(f[1]), [11,12,13,14].reduce((n,i)=>n+Number(f[i]),0)]); } catch {}
  // Climbs from each process through its parents and counts it if the climb meets the root. An
  // unknown parent becomes 0, which ends the climb.
  let sum = 0; for (const [pid, [, t]] of all) { for (let p = pid; p > 1; p = all.get(p)?.[0] ?? 0) if (p === root) { sum += t; break; } }
  return sum * 10;
}
const profiles: Record<string, string> = {};
async function draw(more: string[]) {
  const profile = (profiles[more.join()] ??= await mkdtemp(join(tmpdir(), 'gl-')));
  const started = performance.now();
  const { pipe, stop, pid } = startBrowser({ program: findChromium() ?? '', profile, address: 'data:text/html,.', size: { width: 1400, height: 900 }, switches: [...pageSwitches().filter(s => !s.includes('swiftshader')), ...more] });
  // Both listeners stand before the first command goes out, so neither event can slip by.
  const drawn = new Promise<void>(resolve => pipe.on('Page.lifecycleEvent', ({ name }: any) => name === 'firstContentfulPaint' && resolve()));
  const opened = new Promise<TargetInfo>(resolve => pipe.on('Target.targetCreated', ({ targetInfo }: any) => targetInfo.type === 'page' && resolve(targetInfo)));
  pipe.tell('Target.setDiscoverTargets', { discover: true });
  const page = await attachToPage(pipe, (await opened).targetId);
  await page.send('Page.enable'); await page.send('Page.setLifecycleEventsEnabled', { enabled: true });
  await drawn;
  // Has to be read before the stop, as the entries in /proc go with their processes.
  const time = cpu(pid);
  await stop();
  return time;
}
const sets = { plain: [], flag: ['--enable-unsafe-swiftshader'] } as Record<string, string[]>;
const times: Record<string, number[]> = { plain: [], flag: [] };
// The order of the two sets alternates between rounds, and round 0 only warms up. That leaves five
// times for each set, with the median at index 2.
for (let i = 0; i < 6; i++) for (const name of i % 2 ? ['plain', 'flag'] : ['flag', 'plain']) { const t = await draw(sets[name]!).catch(() => NaN); if (i) times[name]!.push(t); }
for (const [name, list] of Object.entries(times)) { list.sort((a, b) => a - b); console.log(name, 'median', Math.round(list[2]!), 'min', Math.round(list[0]!), list.map(Math.round).join(' ')); }
for (const p of Object.values(profiles)) await rm(p, { recursive: true, force: true }).catch(() => {});
process.exit(0);
