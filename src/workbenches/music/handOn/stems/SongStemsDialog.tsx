import { AudioLines, SlidersVertical } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { Modal } from '@/kit/overlays/Modal';
import { Banner } from '@/kit/status/Banner';
import { MusicPriceSlot } from '../../compose/price/MusicPriceSlot';
import { musicModels } from '../../model/engines';
import { songTitle } from '../../model/labels';
import type { MusicWork } from '../../model/musicWork';
import { DialogTitle } from '../../view/DialogTitle';
import { type OptionCard, OptionCards } from '../OptionCards';
import { SongStemsSection } from './SongStemsSection';
import { startStems } from './startStems';
import { expectedTracks } from './stemModes';
import styles from './stems.module.css';

const options: readonly OptionCard<string>[] = [
  { kind: '5', icon: AudioLines, title: '5 轨', desc: expectedTracks('5').join('、') },
  { kind: '12', icon: SlidersVertical, title: '12 轨', desc: expectedTracks('12').join('、') },
];

const bannerTexts = {
  generating: '正在分离，通常需要几分钟。可以关闭此窗口，任务会在后台继续。',
  done: '音轨分离完成，可以试听、下载或插入画布。',
  failed: undefined,
};

const price = { modelIds: [musicModels.stems], note: 'Mureka 分轨' };

const splitAgain = {
  title: '重新分离音轨？',
  message: '重新分离会覆盖现有音轨，已下载或已插入画布的音轨不受影响。',
  confirmLabel: '重新分离',
};

interface SongStemsDialogProps {
  record: MusicWork;
  nodeId: string;
  onClose(): void;
}

/** Splits a song into its tracks. */
export function SongStemsDialog({ record, nodeId, onClose }: SongStemsDialogProps) {
  const { id, stems } = record;
  const [mode, setMode] = useState(stems?.mode ?? '5');
  const [showsProgress, setShowsProgress] = useState(stems?.status === 'generating');
  const [isBusy, setBusy] = useState(false);

  async function start() {
    if (stems?.status === 'done' && !(await confirmDialog(splitAgain))) return;
    setBusy(true);
    if (await startStems(id, mode, { isQuiet: true })) setShowsProgress(true);
    setBusy(false);
  }
  function close() {
    if (showsProgress && stems?.status === 'generating')
      toast.info('音轨分离仍在进行，完成后可在作品详情中查看');
    onClose();
  }

  const banner = stems && bannerTexts[stems.status];
  return (
    <Modal
      sub
      open
      width={520}
      title={<DialogTitle icon={AudioLines}>音轨分离 · {songTitle(record)}</DialogTitle>}
      onClose={close}
      footer={
        showsProgress ? (
          <Button variant="secondary" onClick={close}>
            关闭
          </Button>
        ) : (
          <>
            <MusicPriceSlot estimate={price} />
            <Button variant="ghost" onClick={close}>
              取消
            </Button>
            <Button loading={isBusy} onClick={start}>
              开始分离
            </Button>
          </>
        )
      }
    >
      {showsProgress ? (
        <div className={styles.section}>
          {banner && <Banner variant="info">{banner}</Banner>}
          <SongStemsSection record={record} nodeId={nodeId} />
        </div>
      ) : (
        <OptionCards label="音轨数量" options={options} value={mode} onChange={setMode} />
      )}
    </Modal>
  );
}
