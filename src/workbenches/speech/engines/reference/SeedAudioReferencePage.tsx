import { X } from 'lucide-react';
import { useMemo, useRef } from 'react';
import { boundPattern } from '@/canvas/model/mentions/parseMentions';
import { PriceTag } from '@/generation/prices/view/PriceTag';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { Switch } from '@/kit/controls/Switch';
import { Select } from '@/kit/overlays/Select';
import { seedAudioLimits } from '@/models/speech/seedAudio';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { ScriptEditor } from '../../script/ScriptEditor';
import type { ScriptHandle } from '../../script/useScriptEditing';
import { SpeechSettings } from '../../shell/SpeechSettings';
import { useSpeechDocument } from '../../stores/speechDocument';
import { useSpeechRun } from '../../stores/speechRun';
import { ActionBar } from '../ActionBar';
import { type EnginePageProps, modeOf } from '../engineChoice';
import shared from '../engines.module.css';
import { PolishTextButton } from '../PolishTextButton';
import { polishSpeechText } from '../polish/polishSpeechText';
import { TimedSpeechResult } from '../result/TimedSpeechResult';
import type { ReferenceItem } from '../seed/records';
import { SeedSliders } from '../seed/SeedSliders';
import { seedModelId, seedQuote } from '../seed/seedRequest';
import { type SeedVoice, useSeedVoices } from '../seed/seedVoices';
import { useOpenPart } from '../useOpenPart';
import { AddReferenceMenu } from './AddReferenceMenu';
import { AudioReferenceModal } from './AudioReferenceModal';
import { mentionMapOf } from './mentions';
import styles from './reference.module.css';
import {
  generateFromReferences,
  referenceDocument,
  referenceInput,
  referenceRun,
  referencesOf,
  usualSettings,
} from './referenceDocument';
import { addReference } from './references';

const { read, change, step } = referenceDocument;
const formats = [
  { value: 'mp3', label: 'MP3' },
  { value: 'wav', label: 'WAV' },
  { value: 'ogg_opus', label: 'OGG' },
];
const sampleRates = [16_000, 24_000, 44_100, 48_000].map(rate => ({
  value: String(rate),
  label: `${rate / 1000} kHz`,
}));

/** The marks of references must come back as they were sent: a model only sees their names. */
async function polish(model: string): Promise<boolean> {
  const { text, refItems } = read();
  const names = mentionMapOf(referencesOf(refItems, modeOf('seed-audio')));
  const chips = new Map(Array.from(text.matchAll(boundPattern), ([chip, , id = '']) => [names[id], chip]));
  const { text: plain } = referenceInput(read());
  const polished = await polishSpeechText({ text: plain, kind: 'audio-gen', model });
  if (read().text !== text) return false;
  const marked = polished.replace(/@(音频|图片)\d/g, name => chips.get(name) ?? name);
  step('文本润色', () => change({ text: marked }));
  return true;
}

function removeReference(id: string) {
  step('移除参考素材', () =>
    change(({ refItems, text }) => ({
      refItems: refItems.filter(item => item.id !== id),
      text: text.replace(boundPattern, (chip, _name: string, cited: string) => (cited === id ? '' : chip)),
    })),
  );
}

function ReferencePicture({ item, disabled }: { item: ReferenceItem; disabled: boolean }) {
  const src = useDisplayMediaUrl(item.url ?? '');
  return (
    <div className={`cx-row cx-apart ${styles.picture}`}>
      <img src={src} alt={item.name} />
      <span className={styles.name}>{item.name}</span>
      <IconButton size="sm" label="移除参考图" disabled={disabled} onClick={() => removeReference(item.id)}>
        <X />
      </IconButton>
    </div>
  );
}

/** The history keeps of a voice what orders it: how it looks and sounds is known here. */
function withFace(item: ReferenceItem, voices: readonly SeedVoice[]): ReferenceItem {
  const voice = voices.find(({ id }) => id === item.speaker);
  return voice ? { ...item, name: voice.name, avatar: voice.avatar, previewUrl: voice.previewUrl } : item;
}

/** Makes a sound that follows voices, recordings or a picture. */
export function SeedAudioReferencePage({ active, mode }: EnginePageProps) {
  const script = useRef<ScriptHandle>(null);
  const doc = useSpeechDocument(referenceDocument);
  const { isGenerating } = useSpeechRun(referenceRun);
  const voices = useSeedVoices();
  const [isPicking, setPicking] = useOpenPart<true>(active);
  const { text } = doc;
  const kind = mode === 'image-ref' ? 'image' : 'audio';
  // With new lists the script would draw its chips anew.
  const refItems = useMemo(() => referencesOf(doc.refItems, mode), [doc.refItems, mode]);
  const mentions = useMemo(() => mentionMapOf(refItems), [refItems]);
  const picture = refItems.find(item => item.kind === 'image');
  const sounds = useMemo(
    () => refItems.filter(item => item.kind !== 'image').map(item => withFace(item, voices)),
    [refItems, voices],
  );
  const input = referenceInput(doc);
  const hasText = input.text.trim() !== '';

  const cite = (item: ReferenceItem) => item.kind !== 'image' && script.current?.insertVoice(item);
  function takeVoice(id: string) {
    const known = refItems.find(({ speaker }) => speaker === id);
    const voice = voices.find(one => one.id === id);
    const item: ReferenceItem = known ?? { id, kind: 'voice', speaker: id, name: voice?.name ?? id };
    if (known || addReference(item)) cite(item);
  }
  return (
    <>
      {picture && <ReferencePicture item={picture} disabled={isGenerating} />}
      <ScriptEditor
        ref={script}
        value={text}
        max={seedAudioLimits.characters}
        mentions={mentions}
        disabled={isGenerating}
        timeSpans
        placeholder={
          kind === 'image'
            ? '描述画面里谁在说话、说什么、背景有什么声音'
            : '描述要生成的声音：谁在说、说什么、背景有什么。输入 @ 引用音色或参考音频'
        }
        pickedVoices={sounds}
        onChange={next => change({ text: next })}
        onActivate={id => {
          const item = refItems.find(one => one.id === id);
          if (item) cite(item);
        }}
        onRemoveVoice={removeReference}
        onOpenVoicePicker={kind === 'audio' ? () => setPicking(true) : undefined}
      />
      <ActionBar
        document={referenceDocument}
        text={text}
        max={seedAudioLimits.characters}
        isGenerating={isGenerating}
        lacks={[!hasText && '输入文本', kind === 'image' && !picture && '选择参考图']}
        price={<PriceTag modelId={seedModelId} quote={seedQuote(input)} />}
        label="生成音频"
        onGenerate={() => void generateFromReferences()}
      >
        <AddReferenceMenu kind={kind} disabled={isGenerating} onAdded={cite} />
        <PolishTextButton onPolish={polish} disabled={!hasText || isGenerating} />
      </ActionBar>
      <TimedSpeechResult run={referenceRun} onRetry={() => void generateFromReferences()} />
      <SpeechSettings active={active}>
        <div className={`cx-column ${shared.settings}`}>
          <h4>输出</h4>
          <Select
            aria-label="音频格式"
            value={doc.format}
            options={formats}
            onChange={format => change({ format })}
          />
          <Select
            aria-label="采样率"
            value={String(doc.sampleRate)}
            options={sampleRates}
            onChange={rate => change({ sampleRate: Number(rate) })}
          />
          <h4>参数</h4>
          <SeedSliders rates={doc} onChange={change} />
          <Switch
            label="生成字幕时间戳"
            checked={doc.enableSubtitle}
            onChange={enableSubtitle => change({ enableSubtitle })}
          />
          <Button variant="ghost" size="sm" onClick={() => change(usualSettings)}>
            重置
          </Button>
        </div>
      </SpeechSettings>
      {isPicking && (
        <AudioReferenceModal
          voices={voices}
          refItems={refItems}
          onClose={() => setPicking(undefined)}
          onPickVoice={takeVoice}
          onPickRef={id => {
            const item = refItems.find(one => one.id === id);
            if (item) cite(item);
          }}
        />
      )}
    </>
  );
}
