/*
 * Lets the user choose a stretch of the uncut reference, hear it, and confirm it or go back to the
 * whole song. The range is a draft held here until `crop.confirm` gets it; the timeline edits the
 * draft, and its checks decide which buttons work. Cutting, the busy state and closing belong to
 * the `crop` object.
 */
import { Crop, Pause, Play } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import { MusicCoverArt } from '../../../handOn/cover/MusicCoverArt';
import { formatSongTime, songTitle } from '../../../model/labels';
import type { MusicWork } from '../../../model/musicWork';
import { DialogTitle } from '../../../view/DialogTitle';
import { Note } from '../../fields/Note';
import { useReferencePreview } from '../useReferencePreview';
import { CropTimeline } from './CropTimeline';
import styles from './crop.module.css';
import { cropProblem, initialCrop, isWholeSong } from './cropRange';
import type { ReferenceCrop } from './useReferenceCrop';

/** Lets the user remix a stretch of the reference. Mounted while it is open. */
export function CropDialog({ base, crop }: { base: MusicWork; crop: ReferenceCrop }) {
  // An unknown length becomes 0, which disables the timeline.
  const total = base.durationSec ?? 0;
  // The draft starts from the present cut, or else from a suggestion: 0–30 for a song of 200
  // seconds, the whole for one of 30.5. Later changes of `crop.range` don't reach it.
  const [range, setRange] = useState(() => crop.range ?? initialCrop(total));
  // Plays the uncut audio, so that the seconds of the range fit the sound.
  const preview = useReferencePreview(base.audio?.assetUrl);
  const { isBusy } = crop;
  // Whether the reference is a cut already, whatever the draft says.
  const isCropped = crop.range !== undefined;
  const isWhole = isWholeSong(range, total);
  // The whole song needn't be cut, however long it is.
  const problem = isWhole && isCropped ? undefined : cropProblem(range, total);

  // The promise isn't awaited because `crop.confirm` reports a failed cut itself. It closes the
  // dialog on success; after a failure the dialog stays open with the draft intact.
  function confirm() {
    preview.pause();
    void crop.confirm(range);
  }

  // The footer follows from two facts. A whole range on an uncut song changes nothing, so
  // confirming is disabled. A whole range on a cut song turns the confirm button into the
  // restoring one, and the separate restore button is hidden. Cancel works even while busy, since
  // closing discards the cut that is under way.
  return (
    <Modal
      open
      sub
      width={520}
      title={<DialogTitle icon={Crop}>截取参考音乐</DialogTitle>}
      onClose={crop.close}
      footer={
        <>
          {isCropped && !isWhole && (
            <Button variant="ghost" disabled={isBusy} onClick={crop.restore}>
              恢复整首
            </Button>
          )}
          <Button variant="secondary" onClick={crop.close}>
            取消
          </Button>
          <Button
            loading={isBusy}
            disabled={isBusy || problem !== undefined || (isWhole && !isCropped)}
            onClick={confirm}
          >
            {isWhole && isCropped ? '恢复整首' : '确定截取'}
          </Button>
        </>
      }
    >
      <div className="cx-stack cx-apart">
        <div className={`cx-row cx-apart ${styles.song}`}>
          <MusicCoverArt cover={base.cover} className={styles.cover} />
          <strong className="cx-grow cx-cut">{songTitle(base)}</strong>
          <small>整首 {formatSongTime(total)}</small>
        </div>
        <CropTimeline
          range={range}
          total={total}
          disabled={isBusy || total === 0}
          position={preview.playing ? preview.position : undefined}
          onChange={setRange}
          onPress={preview.pause}
        />
        <div className={`cx-ends ${styles.scale}`}>
          <span>0:00</span>
          <span>
            开始 {formatSongTime(range.start)} · 结束 {formatSongTime(range.end)}
          </span>
          <span>{formatSongTime(total)}</span>
        </div>
        <div className={`cx-ends ${styles.scale}`}>
          {problem ? (
            <span role="alert" className={styles.problem}>
              {problem}
            </span>
          ) : (
            <span>
              选段时长 {formatSongTime(range.end - range.start)}
              {isWhole && '（整首）'}
            </span>
          )}
          <Button
            size="sm"
            variant="secondary"
            iconLeft={preview.playing ? <Pause /> : <Play />}
            loading={preview.preparing}
            disabled={isBusy || preview.unavailable || problem !== undefined}
            onClick={() => (preview.playing ? preview.pause() : preview.playRange(range.start, range.end))}
          >
            {preview.playing ? '暂停' : '试听选段'}
          </Button>
        </div>
        <Note>
          截取的片段将作为改编的参考音频，时长需在 6 秒至 6 分钟之间。
          片段不沿用原曲整首的歌词；如需指定歌词，请在歌词框中填写。
        </Note>
      </div>
    </Modal>
  );
}
