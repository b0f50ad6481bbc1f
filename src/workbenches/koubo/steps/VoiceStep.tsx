import { useState } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { CatalogVoiceSelect } from '@/console/model/voices/CatalogVoiceSelect';
import { Button } from '@/kit/controls/Button';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { toast } from '@/kit/dialogs/toast';
import { Select } from '@/kit/overlays/Select';
import { canvasMediaChoices, libraryMediaChoices, type MediaChoice } from '@/library/picking/choices';
import { MediaPickerDialog } from '@/library/picking/MediaPickerDialog';
import { dubbingNameFromText } from '@/library/saving/saveToLibrary';
import { useSaveToLibraryDialog } from '@/library/saving/useSaveToLibraryDialog';
import { libraryManager } from '@/storage/services';
import { PlaceButton } from '../canvasExport/PlaceButton';
import { canRestoreSpoken, earlierVoices, restoreVoice } from '../model/history';
import { kouboVoiceModel } from '../stages/services';
import { patchMaterials, patchParams, useKoubo, useKouboNode, wholeKoubo } from '../workbench/kouboState';
import { KouboAudioPlayer } from './MediaPreview';
import { storeVoice } from './materials';
import { UnsavedScript, useScriptDraft } from './ScriptStep';
import styles from './steps.module.css';
import { Versions } from './Versions';
import {
  KouboErrorBanner,
  KouboMediaField,
  KouboSliderPopover,
  KouboStepHeader,
  Section,
  StageRun,
  StaleNotice,
} from './widgets';

const origins = [
  { value: 'tts', label: 'AI 合成' },
  { value: 'upload', label: '上传音频' },
] as const;

const emotions = [
  { value: '', label: '默认情绪' },
  { value: 'happy', label: '开心' },
  { value: 'sad', label: '悲伤' },
  { value: 'angry', label: '愤怒' },
  { value: 'fearful', label: '害怕' },
  { value: 'disgusted', label: '厌恶' },
  { value: 'surprised', label: '惊讶' },
  { value: 'neutral', label: '中性' },
];

/** Offers the sounds of the canvas and of the library. */
function KouboAudioSourcePickers({
  onPick,
  onHint,
  disabled,
}: {
  onPick(address: string): void;
  onHint(text: string): void;
  disabled: boolean;
}) {
  const [open, setOpen] = useState<{ mode: 'canvas' | 'library'; choices: MediaChoice[] }>();
  const [isLoading, setLoading] = useState(false);

  function offer(mode: 'canvas' | 'library', choices: MediaChoice[], none: string) {
    if (choices.length > 0) setOpen({ mode, choices });
    else onHint(none);
  }
  async function offerLibrary() {
    onHint('');
    setLoading(true);
    try {
      const assets = await libraryManager.getNonSoraLibraryAssets();
      offer('library', libraryMediaChoices(assets, 'audio'), '资产库里还没有音频');
    } catch {
      onHint('读取资产库失败，请稍后重试');
    } finally {
      setLoading(false);
    }
  }
  return (
    <>
      <Button
        variant="secondary"
        disabled={disabled}
        onClick={() => {
          onHint('');
          offer('canvas', canvasMediaChoices(openDocument.nodes, 'audio'), '当前画布没有音频节点');
        }}
      >
        从画布选择
      </Button>
      <Button variant="secondary" disabled={disabled || isLoading} onClick={() => void offerLibrary()}>
        从资产库选择
      </Button>
      {open && (
        <MediaPickerDialog
          kind="audio"
          mode={open.mode}
          choices={open.choices}
          instant
          onPick={([choice]) => choice && onPick(choice.url)}
          onClose={() => setOpen(undefined)}
        />
      )}
    </>
  );
}

/** The ways of a finished voice out of the workbench. */
export function KouboVoiceActions() {
  const { script, voice } = useKoubo(({ stages }) => stages);
  const { open, dialog } = useSaveToLibraryDialog({
    onDone: ({ error }) =>
      error ? toast.error(`存到资产库失败：${error}`) : toast.success('配音已存到资产库'),
  });
  const url = voice.output?.audioUrl;

  function save() {
    if (!url) return toast.error('尚未生成配音，无法保存');
    const name = dubbingNameFromText(script.output?.text ?? '', Date.now());
    open({ url, type: 'audio', name });
  }
  return (
    <>
      <PlaceButton product="voice" variant="secondary" size="sm">
        插入画布
      </PlaceButton>
      <Button variant="secondary" size="sm" onClick={save}>
        存到资产库
      </Button>
      {dialog}
    </>
  );
}

function SpokenVoice() {
  const nodeId = useKouboNode();
  const { voiceId, speed, volume, emotion = '' } = useKoubo(({ params }) => params.voice);
  const [draft] = useScriptDraft(
    nodeId,
    useKoubo(({ stages }) => stages.script.output),
  );
  return (
    <Section title="音色与语调">
      <div className={styles.row}>
        <CatalogVoiceSelect
          ariaLabel="音色"
          placeholder="请选择"
          value={voiceId}
          onChange={id => patchParams(nodeId, 'voice', { voiceId: id })}
        />
        <KouboSliderPopover
          label="语速"
          display={value => `${value.toFixed(1)}x`}
          min={0.5}
          max={2}
          step={0.1}
          value={speed}
          onChange={value => patchParams(nodeId, 'voice', { speed: value })}
        />
        <KouboSliderPopover
          label="音量"
          display={value => value.toFixed(1)}
          min={0.1}
          max={10}
          step={0.1}
          value={volume}
          onChange={value => patchParams(nodeId, 'voice', { volume: value })}
        />
        <Select
          aria-label="情绪"
          value={emotion}
          options={emotions}
          onChange={value => patchParams(nodeId, 'voice', { emotion: value || undefined })}
        />
      </div>
      <UnsavedScript draft={draft} />
      <StageRun
        stage="voice"
        runningLabel="合成中…"
        price={{ modelId: kouboVoiceModel, taskType: 'TXT2AUDIO' }}
      />
    </Section>
  );
}

function OwnVoice() {
  const nodeId = useKouboNode();
  const uploadedAudio = useKoubo(({ materials }) => materials.uploadedAudio);
  const isRunning = useKoubo(({ stages }) => stages.voice.status === 'running');
  const take = (address: string | undefined) => void patchMaterials(nodeId, { uploadedAudio: address });
  return (
    <Section title="我的音频">
      <KouboMediaField
        label="音频"
        kind="audio"
        placeholder="粘贴公网音频地址，或点击右侧选择本地音频 / 视频"
        accept="audio/*,video/*"
        value={uploadedAudio}
        disabled={isRunning}
        store={storeVoice}
        onChange={take}
        extraActions={tell => <KouboAudioSourcePickers disabled={isRunning} onHint={tell} onPick={take} />}
      />
      <StageRun stage="voice" label="确认这段音频" />
    </Section>
  );
}

/** The sound of the film: spoken from the script, or the user's own. */
export function KouboVoiceStep() {
  const nodeId = useKouboNode();
  const state = useKoubo(wholeKoubo);
  const { origin } = state.params.voice;
  const { output } = state.stages.voice;
  return (
    <>
      <KouboStepHeader stage="voice" title="配音" sub="AI 合成配音，或上传自有音频" />
      <KouboErrorBanner stage="voice" />
      <StaleNotice
        stage="voice"
        what="上游内容已变更，当前配音与之不一致。"
        kept="音频仍可试听，重新合成后才会覆盖。"
      />
      <Section title="配音来源">
        <SegmentedControl
          aria-label="配音来源"
          value={origin}
          options={origins}
          onChange={value => patchParams(nodeId, 'voice', { origin: value })}
        />
      </Section>
      {origin === 'tts' ? <SpokenVoice /> : <OwnVoice />}
      {output && (
        <Section
          title={
            <>
              当前音频
              <KouboVoiceActions />
            </>
          }
        >
          <KouboAudioPlayer src={output.audioUrl} />
        </Section>
      )}
      <Versions versions={earlierVoices(state)} canRestore={canRestoreSpoken(state)} restore={restoreVoice}>
        {({ spoken: { script, voice } }) => (
          <>
            <KouboAudioPlayer src={voice.audioUrl} />
            {voice.origin === 'tts' && script && <span className={styles.words}>{script.text}</span>}
          </>
        )}
      </Versions>
    </>
  );
}
