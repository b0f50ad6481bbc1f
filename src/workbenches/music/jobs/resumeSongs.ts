import { createLog } from '@/common/log';
import { together } from '@/common/together';
import { onWindowEvent } from '@/common/windowEvents';
import { musicSongStore } from '../model/songs';
import { isUnfinished } from '../model/unfinished';

const log = createLog('music');

/**
 * Goes on with unfinished songs at each opened project, as soon as the library can be read, and with those of other
 * windows when these are closed. Answers how to stop.
 */
export function resumeSongs(): () => void {
  let taken: ReadonlySet<string> = new Set();

  async function resumeNew() {
    if (!musicSongStore.available) return;
    const unfinished = musicSongStore
      .list()
      .filter(isUnfinished)
      .map(({ id }) => id);
    const isAnyNew = unfinished.some(id => !taken.has(id));
    taken = new Set(unfinished);
    if (!isAnyNew) return;
    // The runner is large, and most projects open without a song that needs it. It waits for what another window makes.
    const { musicJobRunner } = await import('./musicJobRunner');
    await musicJobRunner.resumeAll();
  }
  const resume = () => void resumeNew().catch(error => log.error('任务续跑失败', error));

  function begin() {
    taken = new Set();
    musicSongStore.hydrate().then(resume, error => log.error('音乐库加载失败', error));
  }
  const stop = together(musicSongStore.subscribe(resume), onWindowEvent('orvex_canvas_replaced', begin));
  begin();
  return stop;
}
