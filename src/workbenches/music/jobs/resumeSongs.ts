import { createLog } from '@/common/log';
import { onWindowEvent } from '@/common/windowEvents';
import { musicSongStore } from '../model/songs';
import { isUnfinished } from '../model/unfinished';

const log = createLog('music');

/** The runner is large, and most projects open without a song that needs it. */
async function resumeUnfinished(): Promise<void> {
  if (!musicSongStore.list().some(isUnfinished)) return;
  const { musicJobRunner } = await import('./musicJobRunner');
  await musicJobRunner.resumeAll();
}

/** Goes on with unfinished songs at each opened project, as soon as the library can be read. Answers how to stop. */
export function resumeSongs(): () => void {
  let isStopped = false;
  let unsubscribe = () => {};

  const resume = () => resumeUnfinished().catch(error => log.error('任务续跑失败', error));

  async function start() {
    unsubscribe();
    await musicSongStore.hydrate();
    if (isStopped) return;
    if (musicSongStore.available) return resume();
    unsubscribe = musicSongStore.subscribe(() => {
      if (!musicSongStore.available) return;
      unsubscribe();
      void resume();
    });
  }

  const begin = () => void start().catch(error => log.error('音乐库加载失败', error));
  begin();
  const stopListening = onWindowEvent('orvex_canvas_replaced', begin);
  return () => {
    isStopped = true;
    unsubscribe();
    stopListening();
  };
}
