import { useEffect, useState } from 'react';
import { mapList } from '@/canvas/model/lists';
import { isEqual } from '@/canvas/model/plainValues';
import { errorMessage } from '@/common/errors';
import { ColorField } from '@/kit/color/ColorField';
import { digitsOf, splitAlpha } from '@/kit/color/colorValue';
import { Button } from '@/kit/controls/Button';
import { FileButton } from '@/kit/controls/FileButton';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { Select } from '@/kit/overlays/Select';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { ProgressBar } from '@/kit/status/ProgressBar';
import { platformHost } from '@/platform/platformHost';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import { filmSound } from '../model/filmSound';
import { isOutdated } from '../model/state';
import type { KouboOverlay, KouboState } from '../records';
import { patchFinal, patchKoubo, useKoubo, useKouboNode, wholeKoubo } from '../workbench/kouboState';
import { applyFinalPreset, buildKouboPresetCatalog, readKouboUserPresets } from '../workbench/presets';
import { CommittedField } from './CommittedField';
import { KouboMediaPreview } from './MediaPreview';
import { storeMaterial } from './materials';
import { KouboOverlayTimeline } from './OverlayTimeline';
import { createOverlay } from './overlays';
import styles from './steps.module.css';
import {
  EarlierVoice,
  Failure,
  KouboErrorBanner,
  KouboStepHeader,
  Section,
  StageRun,
  StaleNotice,
} from './widgets';

const sizes = [
  { key: 'portrait', label: '竖屏', ratio: '9:16', width: 1080, height: 1920 },
  { key: 'landscape', label: '横屏', ratio: '16:9', width: 1920, height: 1080 },
  { key: 'square', label: '方形', ratio: '1:1', width: 1080, height: 1080 },
  { key: 'feed', label: '信息流', ratio: '3:4', width: 1080, height: 1440 },
] as const;

const own = 'own';

/** A length that the encoder and the decoders of phones take. */
const evenSide = (text: string) => Math.min(4096, Math.max(256, 2 * Math.round((Number(text) || 0) / 2)));
const secondsOf = (text: string) => Math.max(0, Number(text) || 0);

const places = [
  ['x', '横', '横向位置：小窗左边缘距画面左侧的百分比'],
  ['y', '纵', '纵向位置：小窗上边缘距画面顶部的百分比'],
  ['width', '宽', '宽度：小窗占画面宽度的百分比，高度按素材比例自动'],
] as const;

/** "30" means a percentage, like all places; nothing for what is no place at all. */
function placeOf(text: string): string | undefined {
  const plain = text.normalize('NFKC').replace(/\s/g, '');
  if (!/^\d+(\.\d+)?(%|px)?$/.test(plain)) return undefined;
  return /\d$/.test(plain) ? `${plain}%` : plain;
}

/** How far the film is composed, in percent. */
function useComposeProgress(nodeId: string): number {
  const [percent, setPercent] = useState(0);
  useEffect(
    () =>
      platformHost.process.onKouboComposeProgress?.(progress => {
        if (progress.nodeId === nodeId) setPercent(progress.percent ?? 0);
      }),
    [nodeId],
  );
  return Math.min(100, Math.max(0, Math.round(percent)));
}

function Composing({ nodeId }: { nodeId: string }) {
  const percent = useComposeProgress(nodeId);
  return (
    <Section title="合成中">
      <div className={styles.row}>
        <ProgressBar size="sm" value={percent} className={styles.wide} />
        {`${percent}%`}
      </div>
    </Section>
  );
}

function Frame() {
  const nodeId = useKouboNode();
  const { outputWidth, outputHeight, trimStart, trimEnd, subtitleColor } = useKoubo(
    ({ params }) => params.final,
  );
  const [wantsOwn, setWantsOwn] = useState(false);
  const fitting = sizes.find(({ width, height }) => width === outputWidth && height === outputHeight);
  const chosen = wantsOwn || !fitting ? own : fitting.key;

  function choose(key: string) {
    setWantsOwn(key === own);
    const size = sizes.find(option => option.key === key);
    if (size) patchFinal(nodeId, { outputWidth: size.width, outputHeight: size.height });
  }
  const side = (field: 'outputWidth' | 'outputHeight', label: string, value: number) => (
    <CommittedField
      type="number"
      className={styles.number}
      aria-label={label}
      value={String(value)}
      onCommit={text => patchFinal(nodeId, { [field]: evenSide(text) })}
    />
  );
  const trim = (field: 'trimStart' | 'trimEnd', label: string, value: number) => (
    <>
      <span>{label}</span>
      <CommittedField
        type="number"
        step={0.1}
        min={0}
        className={styles.number}
        aria-label={`${label}裁剪秒数`}
        value={String(value)}
        onCommit={text => patchFinal(nodeId, { [field]: secondsOf(text) })}
      />
      <span>秒</span>
    </>
  );
  return (
    <Section title="画面">
      <div className={styles.row}>
        <span>输出尺寸</span>
        <SegmentedControl
          aria-label="输出尺寸"
          value={chosen}
          options={[
            ...sizes.map(({ key, label, ratio, width, height }) => ({
              value: key as string,
              label: (
                <Tooltip content={`${label} · ${width}×${height}`}>
                  <span>{ratio}</span>
                </Tooltip>
              ),
            })),
            { value: own, label: '自定义' },
          ]}
          onChange={choose}
        />
        {chosen === own ? (
          <>
            {side('outputWidth', '输出宽度', outputWidth)}×{side('outputHeight', '输出高度', outputHeight)}
          </>
        ) : (
          <small>{`${outputWidth}×${outputHeight}`}</small>
        )}
      </div>
      <div className={styles.row}>
        <span>裁剪</span>
        {trim('trimStart', '片头', trimStart)}
        {trim('trimEnd', '片尾', trimEnd)}
      </div>
      <div className={styles.row}>
        <span>字幕颜色</span>
        <ColourField
          value={subtitleColor}
          onCommit={colour => patchFinal(nodeId, { subtitleColor: colour })}
        />
      </div>
    </Section>
  );
}

/** The picker reports every shade on the way: only the last is meant. Captions are opaque. */
function ColourField({
  value,
  onCommit,
}: {
  value: string | undefined;
  onCommit(colour: string | undefined): void;
}) {
  const [picked, setPicked] = useState<string>();
  return (
    <>
      <ColorField
        role="group"
        aria-label="字幕颜色"
        className={styles.colour}
        opaque
        side="right"
        value={picked ?? (value && digitsOf(value))}
        onChange={colour => setPicked(splitAlpha(colour).rgb)}
        onChangeEnd={colour => {
          setPicked(undefined);
          onCommit(`#${splitAlpha(colour).rgb.toUpperCase()}`);
        }}
      />
      {value && (
        <Button variant="ghost" size="sm" onClick={() => onCommit(undefined)}>
          恢复白色
        </Button>
      )}
    </>
  );
}

function OverlayRow({
  overlay,
  index,
  onChange,
  onError,
}: {
  overlay: KouboOverlay;
  index: number;
  onChange(change: Partial<KouboOverlay>): void;
  onError(text: string): void;
}) {
  const { kind } = overlay;
  const name = `叠加 ${index + 1}`;
  const medium = kind === 'image' ? overlay.image : overlay.videoUrl;
  const take = (address: string) => onChange(kind === 'image' ? { image: address } : { videoUrl: address });

  async function choose(store: () => Promise<string>) {
    onError('');
    try {
      take(await store());
    } catch (error) {
      onError(errorMessage(error, '素材保存失败，请更换文件后重试。'));
    }
  }
  return (
    <div className={styles.row}>
      <span>{name}</span>
      {medium ? (
        <KouboMediaPreview key={medium} url={medium} kind={kind} height={40} controls={false} />
      ) : (
        <CommittedField
          aria-label={`${name} 的素材`}
          placeholder="点击右侧选择本地文件，或粘贴本地路径"
          value=""
          onCommit={text => text.trim() && void choose(() => persistLibraryMedia(text.trim(), kind))}
        />
      )}
      <FileButton
        size="sm"
        accept={`${kind}/*`}
        aria-label={`${name} 选本地文件`}
        onChoose={file => void choose(() => storeMaterial(file, kind))}
      >
        选择文件
      </FileButton>
      {places.map(([field, label, hint]) => (
        <Tooltip key={field} content={hint}>
          <span className={styles.place}>
            {label}
            <CommittedField
              className={styles.number}
              aria-label={`${name} 的${hint}`}
              value={overlay[field]}
              onCommit={text => {
                const place = placeOf(text);
                onError(place || !text.trim() ? '' : `${name} 的「${label}」要填百分比，比如 60%`);
                if (place) onChange({ [field]: place });
              }}
            />
          </span>
        </Tooltip>
      ))}
    </div>
  );
}

function Overlays() {
  const nodeId = useKouboNode();
  const overlays = useKoubo(({ materials }) => materials.overlays);
  const duration = useKoubo(state => filmSound(state).voice?.durationSec ?? 0);
  const [error, setError] = useState('');
  const change = (next: (overlays: KouboOverlay[]) => KouboOverlay[]) =>
    patchKoubo(nodeId, ({ materials }) => ({
      materials: { ...materials, overlays: next(materials.overlays) },
    }));
  const changeOne = (id: string, edit: Partial<KouboOverlay>) =>
    change(all => mapList(all, overlay => (overlay.id === id ? { ...overlay, ...edit } : overlay)));
  return (
    <section className={styles.section}>
      <KouboOverlayTimeline
        clips={overlays}
        duration={duration}
        onChange={changeOne}
        onRemove={id => change(all => all.filter(overlay => overlay.id !== id))}
        onAdd={() => change(all => [...all, createOverlay(all.length, duration)])}
      />
      <Failure text={error} />
      {overlays.map((overlay, index) => (
        <OverlayRow
          key={overlay.id}
          overlay={overlay}
          index={index}
          onChange={edit => changeOne(overlay.id, edit)}
          onError={setError}
        />
      ))}
      {overlays.length > 0 && (
        <small>
          横 / 纵 / 宽 均为相对成片画面的百分比：横 = 小窗左边缘距画面左侧， 纵 = 小窗上边缘距画面顶部，宽 =
          小窗宽度占画面宽度。 高度按素材原始比例自动换算，无需填写。
        </small>
      )}
    </section>
  );
}

const timesOf = (overlays: readonly KouboOverlay[]) => overlays.map(({ start, end }) => [start, end]);

/** Whether pictures lie at the times at which they lay over another voice, whose words came at others. */
function hasOldTimes(state: KouboState): boolean {
  const { stages, avatarHistory } = state;
  const { overlays } = state.materials;
  const last = stages.final.output?.madeFrom;
  const film = avatarHistory?.find(({ videoUrl }) => videoUrl === last?.videoUrl);
  if (!last || !film?.madeFrom || overlays.length === 0) return false;
  const isSameVoice = film.madeFrom.audioUrl === filmSound(state).voice?.audioUrl;
  return !isSameVoice && isEqual(timesOf(last.overlays), timesOf(overlays));
}

/** What of the film is outdated, or lacks. */
function cautionsOf(state: KouboState) {
  const { status, output } = state.stages.subtitle;
  const { voice, subtitle } = filmSound(state);
  const isPresent = voice?.audioUrl === state.stages.voice.output?.audioUrl;
  return [
    isOutdated(state, 'avatar') &&
      '数字人视频可能还是旧配音的，合成不会更新它。需要时请先在「数字人」里重新生成。',
    status === 'error' && !output && '字幕识别失败，成片里不会有字幕。需要时请先在「字幕」里重新识别。',
    isPresent &&
      (status === 'running'
        ? '字幕正在识别。请等它完成再合成，否则成片里没有新字幕。'
        : isOutdated(state, 'subtitle') &&
          '字幕还是旧配音或旧文案的。请先在「字幕」里重新识别，否则会把旧字幕压进画面。'),
    !isPresent && output && !subtitle && '这条数字人视频的配音没有识别过字幕，成片里不会有字幕。',
    hasOldTimes(state) && '配音换过了，画中画还在原来的时间。请先看看它们是否仍对得上。',
  ].filter(text => text !== false);
}

/** How the finished film is put together, on this machine. */
export function KouboFinalStep() {
  const nodeId = useKouboNode();
  const isRunning = useKoubo(({ stages }) => stages.final.status === 'running');
  const presetKey = useKoubo(({ presets }) => presets.finalPresetKey);
  const cautions = cautionsOf(useKoubo(wholeKoubo));
  const [presets] = useState(() => buildKouboPresetCatalog(readKouboUserPresets()).finalPresets);

  const choosePreset = (key: string) =>
    patchKoubo(nodeId, state => {
      const preset = presets.find(option => option.presetKey === key);
      if (preset) return applyFinalPreset(state, preset);
      const { presets: chosen, params } = state;
      return {
        presets: { ...chosen, finalPresetKey: '' },
        // Nothing else on the page shows the template's captions, or takes them back.
        params: { ...params, final: { ...params.final, subtitleStyleId: '' } },
      };
    });
  return (
    <>
      <KouboStepHeader stage="final" title="成片" sub="字幕压制进画面，在本机完成合成" />
      <KouboErrorBanner stage="final" />
      <StaleNotice
        stage="final"
        what="上游内容已变更，当前成片为旧版本。"
        kept="旧成片仍可播放与导出，重新合成后才会覆盖。"
      />
      {isRunning && <Composing nodeId={nodeId} />}
      <Section title="剪辑模板">
        <Select
          aria-label="剪辑模板"
          value={typeof presetKey === 'string' ? presetKey : ''}
          options={[
            { value: '', label: '不套模板' },
            ...presets.map(preset => ({ value: preset.presetKey, label: preset.title })),
          ]}
          onChange={choosePreset}
        />
      </Section>
      <Frame />
      <Overlays />
      <EarlierVoice />
      {cautions.map(text => (
        <small key={text} role="status" className={styles.warning}>
          {text}
        </small>
      ))}
      <StageRun stage="final" runningLabel="合成中…" />
    </>
  );
}
