import { Link2, Link2Off } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { Size } from '@/canvas/model/records';
import { resizeKeepingAspect } from '@/canvas/nodes/editors/sizing/sizes';
import type { ResolutionPreset } from '@/canvas/nodes/editors/sizing/transcoding';
import { readFilmFacts } from '@/canvas/nodes/files/mediaFacts';
import { startTranscode } from '@/canvas/nodes/players/startTranscode';
import { CountField } from '@/canvas/nodes/toolbar/CountField';
import type { WindowEvents } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { Switch } from '@/kit/controls/Switch';
import { promptDesktopOnly } from '@/kit/dialogs/promptDesktopOnly';
import { Modal } from '@/kit/overlays/Modal';
import { Select } from '@/kit/overlays/Select';
import { measureVideoSize, probeMediaSeconds } from '@/models/media/probes';
import { canEditMedia } from '@/storage/media/hostJobs';
import type { OverlayProps } from '../../frame/records';
import { formats, frameRates, planTranscode, qualities, resolutions, useTranscodeChoices } from './choices';
import styles from './transcode.module.css';

type Request = WindowEvents['video-transcode-open'];

interface FilmFacts {
  size: Size | null;
  seconds: number | undefined;
}

/** Finds out a film's size and length, which nodes seldom know. The host can also read films that don't play here. */
async function measureFilm({ videoUrl, sourceSize, durationSeconds }: Request): Promise<FilmFacts> {
  const told = await readFilmFacts(videoUrl);
  const [size, seconds] = await Promise.all([
    sourceSize ?? told.size ?? measureVideoSize(videoUrl).catch(() => null),
    durationSeconds ?? told.seconds ?? probeMediaSeconds(videoUrl, 'video'),
  ]);
  return { size: size && size.width > 0 ? size : null, seconds };
}

function describeSource({ size, seconds }: FilmFacts): string {
  const sizeText = size ? `${size.width}×${size.height}` : '尺寸未知';
  if (seconds === undefined) return `源视频：${sizeText}`;
  const rest = String(Math.floor(seconds % 60)).padStart(2, '0');
  return `源视频：${sizeText} · ${Math.floor(seconds / 60)}:${rest}`;
}

/**
 * The dialog that converts a film into another file. It only collects the choices: the new node shows the progress and
 * the result.
 */
export function VideoTranscodeModal({ request, onClose }: OverlayProps<Request>) {
  const choices = useTranscodeChoices();
  const choose = useTranscodeChoices.setState;
  const [measuring] = useState(() => measureFilm(request));
  const [facts, setFacts] = useState<FilmFacts>();
  const [preset, setPreset] = useState<ResolutionPreset>('source');
  const [typedSize, setTypedSize] = useState<Size>();
  useEffect(() => void measuring.then(setFacts), [measuring]);

  const source = facts?.size ?? null;
  const custom = typedSize ?? source;
  const { size, nameSuffix, settings } = planTranscode(choices, { preset, source, custom });
  const isEnlarged = size && source && (size.width > source.width || size.height > source.height);
  const isGif = choices.format === 'gif';

  function resize(side: Partial<Size>) {
    if (!source || !custom) return;
    setTypedSize(resizeKeepingAspect({ source, current: custom, lock: choices.locksAspect, ...side }));
  }

  function start() {
    if (!canEditMedia('transcodeVideo')) return void promptDesktopOnly('视频转码');
    const { nodeId: sourceNodeId, videoUrl } = request;
    const durationSeconds = facts ? facts.seconds : measuring.then(({ seconds }) => seconds);
    startTranscode({ sourceNodeId, videoUrl, durationSeconds, nameSuffix, settings });
    onClose();
  }

  return (
    <Modal
      open
      title="视频转码"
      width={520}
      onClose={onClose}
      footer={
        <>
          <Button variant="secondary" onClick={onClose}>
            关闭
          </Button>
          <Button variant="primary" onClick={start}>
            开始转码
          </Button>
        </>
      }
    >
      <div className={styles.form}>
        <p>{facts ? describeSource(facts) : '源视频：读取中…'}</p>
        <h4>格式</h4>
        <Select
          aria-label="格式"
          value={choices.format}
          options={formats}
          onChange={format => choose({ format })}
        />
        {choices.format === 'mp4-h265' && (
          <p className={styles.warning}>部分播放器无法播放 H.265，画布上可能只显示封面</p>
        )}
        <h4>
          分辨率
          {facts && !source && <small>（源尺寸未知，只能保持原始）</small>}
        </h4>
        <SegmentedControl
          size="sm"
          aria-label="分辨率"
          value={preset}
          options={resolutions.map(option => ({ ...option, disabled: !source && option.value !== 'source' }))}
          onChange={setPreset}
        />
        {preset === 'custom' && custom && (
          <div className="cx-row">
            宽
            <CountField label="宽" value={custom.width} onChange={width => resize({ width })} />
            <IconButton
              size="sm"
              label={choices.locksAspect ? '取消锁定等比' : '锁定等比'}
              aria-pressed={choices.locksAspect}
              onClick={() => choose({ locksAspect: !choices.locksAspect })}
            >
              {choices.locksAspect ? <Link2 size={14} /> : <Link2Off size={14} />}
            </IconButton>
            高
            <CountField label="高" value={custom.height} onChange={height => resize({ height })} />
          </div>
        )}
        {isEnlarged && <p className={styles.warning}>放大只是插值，不是超分</p>}
        <h4>帧率</h4>
        <SegmentedControl
          size="sm"
          aria-label="帧率"
          value={choices.fps}
          options={frameRates}
          onChange={fps => choose({ fps })}
        />
        <h4>画质</h4>
        <SegmentedControl
          size="sm"
          aria-label="画质"
          value={choices.quality}
          options={qualities}
          onChange={quality => choose({ quality })}
        />
        <Switch
          label={isGif ? '保留音轨（GIF 无声）' : '保留音轨'}
          disabled={isGif}
          checked={choices.keepAudio && !isGif}
          onChange={keepAudio => choose({ keepAudio })}
        />
        <p>输出：{nameSuffix}，落新节点并连回原视频；进度显示在新节点上，删除该节点即取消。</p>
      </div>
    </Modal>
  );
}
