import { useState, useSyncExternalStore } from 'react';
import { isGatewayTtsModel, isKlingTtsModel, isVoiceCloneModel } from '@/models/speech/gatewaySpeech';
import { isSeedAudioModel } from '@/models/speech/seedAudio';
import { ParamsPanel } from './controls/fields';
import { ImageParamsPopover } from './image/ImageParamsPopover';
import { SunoParamsBar } from './music/SunoParamsBar';
import { type OpenState, ParamsChip } from './ParamsChip';
import type { ParamsProps } from './records';
import { SeedAudioParamsPopover } from './speech/SeedAudioParamsPopover';
import { KlingTtsParamsPopover, TtsParamsPopover, VoiceCloneParamsPopover } from './speech/speechPopovers';
import { summarizeParams } from './summary';
import { KlingVoiceManager } from './video/KlingVoiceManager';
import { VideoParamsPopover } from './video/VideoParamsPopover';
import { subscribeVoiceCatalog } from './voices/voiceCatalog';

function SoundParams({ ctx: { model, counts }, ...settings }: ParamsProps) {
  const selectedAudioCount = counts.audio;
  if (isGatewayTtsModel(model.id)) return <TtsParamsPopover {...settings} />;
  if (isVoiceCloneModel(model.id))
    return <VoiceCloneParamsPopover {...settings} selectedAudioCount={selectedAudioCount} />;
  if (isKlingTtsModel(model.id)) return <KlingTtsParamsPopover {...settings} />;
  if (isSeedAudioModel(model.id)) return <SeedAudioParamsPopover {...settings} refCounts={counts} />;
  return (
    <ParamsPanel heading="参数设置 · 音乐">
      <SunoParamsBar {...settings} selectedAudioCount={selectedAudioCount} modelId={model.id} />
    </ParamsPanel>
  );
}

/** The parameters of a model, for the console and for a node's card. Nothing for a model that has none. */
export function ParamsPopoverHost({ open, onOpenChange, ...params }: ParamsProps & OpenState) {
  const { ctx, config, setConfig } = params;
  const [managesVoices, setManagesVoices] = useState(false);
  // A voice gets its name when the catalogue arrives.
  const summary = useSyncExternalStore(subscribeVoiceCatalog, () => summarizeParams(ctx, config));
  if (!summary) return null;

  function onOpenVoiceManager() {
    onOpenChange(false);
    setManagesVoices(true);
  }
  const { mode } = ctx.model;
  return (
    <>
      <ParamsChip summary={summary} open={open} onOpenChange={onOpenChange}>
        {mode === 'IMAGE' && <ImageParamsPopover {...params} />}
        {mode === 'VIDEO' && <VideoParamsPopover {...params} onOpenVoiceManager={onOpenVoiceManager} />}
        {mode === 'AUDIO' && <SoundParams {...params} />}
      </ParamsChip>
      {managesVoices && (
        <KlingVoiceManager config={config} setConfig={setConfig} onClose={() => setManagesVoices(false)} />
      )}
    </>
  );
}
