/*
 * Sums up the sound's settings on a chip that holds their popover. Changes are passed on with the
 * audio's URL and dropped when no audio is selected. Without settings the chip shows a general
 * label.
 */
import { useConsoleMenu } from '../../store';
import { ParamsChip } from '../ParamsChip';
import { LipSyncParamsPopover } from './LipSyncParamsPopover';
import { summarizeLipSync } from './rules';
import { updateLipSyncSettings, useLipSyncTask } from './task';

/** The cut and the volumes of the selected sound. */
export function LipSyncParams() {
  const { audio, audioData, settings } = useLipSyncTask();
  return (
    <ParamsChip summary={settings ? summarizeLipSync(settings) : '参数设置'} {...useConsoleMenu('params')}>
      <LipSyncParamsPopover
        audioData={audioData}
        settings={settings}
        onSettingsChange={patch => audio && updateLipSyncSettings(audio.url, patch)}
      />
    </ParamsChip>
  );
}
