import { MicVocal } from 'lucide-react';
import { useState } from 'react';
import { requireGatewayKey } from '@/account/keys/requireGatewayKey';
import { characterCount } from '@/common/characters';
import { Button } from '@/kit/controls/Button';
import { CharCounter, TextArea } from '@/kit/controls/TextArea';
import { toast } from '@/kit/dialogs/toast';
import { useDraft } from '@/kit/drafts';
import { Modal } from '@/kit/overlays/Modal';
import { musicJobRunner } from '../jobs/musicJobRunner';
import { lyricsLimit } from '../model/engines';
import { songTitle } from '../model/labels';
import type { MusicWork } from '../model/musicWork';
import { musicSongStore } from '../model/songs';
import type { MusicWorkbenchActions } from '../state/musicWorkbench';
import { DialogTitle } from '../view/DialogTitle';
import { readChosenTextModel } from './chosenTextModel';
import { Note } from './fields/Note';
import styles from './lyrics.module.css';
import { longestNewLyrics, lyricsObstacle, lyricsRemix } from './lyricsRemix';
import { estimateSong } from './price/estimates';
import { MusicPriceSlot } from './price/MusicPriceSlot';

interface LyricsRewriteDialogProps {
  record: MusicWork;
  actions: Pick<MusicWorkbenchActions, 'setWallView' | 'select'>;
  onClose(): void;
}

/** Changes a song's words, or has it sung anew with them. The song itself stays as it is. */
export function LyricsRewriteDialog({ record, actions, onClose }: LyricsRewriteDialogProps) {
  const [lyrics, setLyrics, settle] = useDraft(`lyrics/${record.id}`, record.lyrics);
  const [working, setWorking] = useState<'save' | 'remix'>();
  const { instrumental } = record;
  const saveLimit = lyricsLimit(record.engine);
  const obstacle = lyricsObstacle(record, lyrics);
  const count = characterCount(lyrics);

  async function work(kind: 'save' | 'remix', failureLabel: string, act: () => Promise<void>) {
    setWorking(kind);
    try {
      await act();
      settle();
      onClose();
    } catch (error) {
      toast.failure(failureLabel, error);
      setWorking(undefined);
    }
  }

  const save = () =>
    work('save', '保存失败', async () => {
      await musicSongStore.patch(record.id, { lyrics });
      toast.success('已保存歌词');
    });

  const remix = () =>
    work('remix', '改编提交失败', async () => {
      requireGatewayKey();
      const id = await musicJobRunner.startRemix({
        ...lyricsRemix(record, lyrics),
        textModelId: readChosenTextModel(),
      });
      actions.setWallView('session');
      actions.select(id);
      toast.info('改编任务已提交，原曲保持不变');
    });

  return (
    <Modal
      open
      sub
      width={680}
      initialFocus="textarea"
      title={<DialogTitle icon={MicVocal}>改歌词 · {songTitle(record)}</DialogTitle>}
      keepsTexts
      onClose={() => working || onClose()}
      footer={
        <>
          {!instrumental && (
            <div className={styles.price}>
              <MusicPriceSlot estimate={estimateSong(lyricsRemix(record, lyrics))} />
            </div>
          )}
          <Button
            variant="secondary"
            disabled={working !== undefined}
            onClick={() => {
              settle();
              onClose();
            }}
          >
            取消
          </Button>
          <Button
            variant="secondary"
            loading={working === 'save'}
            disabled={working !== undefined || count > saveLimit}
            onClick={() => void save()}
          >
            仅保存歌词
          </Button>
          {!instrumental && (
            <Button
              loading={working === 'remix'}
              disabled={working !== undefined || obstacle !== undefined}
              onClick={() => void remix()}
            >
              按新歌词改编
            </Button>
          )}
        </>
      }
    >
      <div className="cx-stack">
        <TextArea rows={10} aria-label="歌词" value={lyrics} onChange={setLyrics} />
        <div className={styles.count}>
          <CharCounter count={count} max={instrumental ? saveLimit : longestNewLyrics} />
        </div>
        {!instrumental && (
          <Note>
            「按新歌词改编」将以本曲为参考、保留原曲旋律，按新歌词重新演唱并生成一首新作品，原曲保持不变；「仅保存歌词」只更新歌词文本。
          </Note>
        )}
        {obstacle && <Note role="status">{obstacle}</Note>}
      </div>
    </Modal>
  );
}
