import { onAccountKey } from '@/account/apiConfig';
import { joinPendingWrites } from '@/projects/leaving/pendingWrites';
import { hostClips } from './clips/hostClips';
import { avatarLibrary, openAvatars, pendingClips } from './services';
import { avatarStudioStore, openPortraits } from './studio/services';
import { videoAssets, videoJobRunner, videoJobs } from './videos/jobs/services';

const hostingMs = 10 * 60 * 1000;

/** Runs for the page's life: loads the digital humans, and goes on with those that were being made. */
export function startAvatars(): void {
  joinPendingWrites(async () => {
    await pendingClips.settled();
    await avatarLibrary.settled();
    await avatarStudioStore.settled();
    await Promise.all([videoJobs.settled(), videoAssets.settled()]);
  });
  const host = () => void hostClips(avatarLibrary);
  const goOn = () => {
    pendingClips.resume();
    void openPortraits();
    void videoJobRunner.resumeAll();
    host();
  };
  onAccountKey(goOn);
  // An upload may fail while somebody is logged in, and the film's own address ends some day.
  setInterval(host, hostingMs);
  void openAvatars().then(host);
  goOn();
}
