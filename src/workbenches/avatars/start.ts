import { onAccountKey } from '@/account/apiConfig';
import { useAuthState } from '@/account/authState';
import { joinPendingWrites } from '@/projects/leaving/pendingWrites';
import { hostClips } from './clips/hostClips';
import { avatarLibrary, openAvatars, pendingClips } from './services';
import { avatarStudioStore, openPortraits } from './studio/services';
import { videoAssets, videoJobRunner, videoJobs } from './videos/jobs/services';

/** Runs for the page's life: loads the digital humans, and goes on with those that were being made. */
export async function startAvatars(): Promise<void> {
  joinPendingWrites(async () => {
    await pendingClips.settled();
    await avatarLibrary.settled();
    await avatarStudioStore.settled();
    await Promise.all([videoJobs.settled(), videoAssets.settled()]);
  });
  useAuthState.subscribe(() => {
    pendingClips.resume();
    void openPortraits();
  });
  await openAvatars();
  await openPortraits();
  const goOn = () => Promise.all([videoJobRunner.resumeAll(), hostClips(avatarLibrary)]);
  await goOn();
  onAccountKey(() => void goOn());
}
