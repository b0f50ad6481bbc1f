import { AudioLines, Film, SquarePlus } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { toAssetUrl } from '@/common/assetUrl';
import { Button } from '@/kit/controls/Button';
import { toast } from '@/kit/dialogs/toast';
import { Modal } from '@/kit/overlays/Modal';
import { Banner } from '@/kit/status/Banner';
import { songTitle } from '../../model/labels';
import { isRemoteOnly, type MusicWork } from '../../model/musicWork';
import { DialogTitle } from '../../view/DialogTitle';
import { composeSongVideo } from '../export/composeSongVideo';
import { noVideoMessage, remoteAudioWarning } from '../export/remoteAudio';
import { type OptionCard, OptionCards } from '../OptionCards';
import { insertOnCanvas } from './insertOnCanvas';
import { canvasNotReady, insertSongAudio } from './insertSong';

type Kind = 'audio' | 'video';

interface InsertSongDialogProps {
  record: MusicWork;
  nodeId: string;
  onClose(): void;
}

const done = { audio: '已作为音频节点插入画布', video: '已作为视频节点插入画布' };

/** Puts a song on the canvas, as a sound or as a film of its cover. */
export function InsertSongDialog({ record, nodeId, onClose }: InsertSongDialogProps) {
  const [kind, setKind] = useState<Kind>('audio');
  const [isBusy, setBusy] = useState(false);
  const isClosed = useRef(false);
  useEffect(() => {
    isClosed.current = false;
    return () => {
      isClosed.current = true;
    };
  }, []);
  const { audio } = record;
  const title = songTitle(record);
  const isRemote = audio !== undefined && isRemoteOnly(audio);
  const options: readonly OptionCard<Kind>[] = [
    { kind: 'audio', icon: AudioLines, title: '音频节点', desc: '可以试听，也可以作为其他节点的参考' },
    {
      kind: 'video',
      icon: Film,
      title: '视频节点',
      desc: isRemote ? noVideoMessage : '以作品封面为画面，合成带音乐的视频',
      disabled: isRemote,
    },
  ];

  /** Answers whether the canvas took the song; nothing when the dialog was closed meanwhile. */
  async function put(): Promise<boolean | undefined> {
    if (!audio) throw new Error('作品没有音频');
    if (kind === 'audio') return insertSongAudio(nodeId, audio, title);
    const localFilePath = await composeSongVideo(record);
    if (isClosed.current) return undefined;
    const url = toAssetUrl(localFilePath);
    return insertOnCanvas({ anchorNodeId: nodeId, kind, url, name: title, localFilePath });
  }

  async function insert() {
    setBusy(true);
    try {
      const isTaken = await put();
      if (isTaken === undefined) return;
      if (!isTaken) return toast.error(canvasNotReady);
      toast.success(done[kind]);
      onClose();
    } catch (error) {
      if (!isClosed.current) toast.failure('插入失败', error);
    } finally {
      setBusy(false);
    }
  }

  return (
    <Modal
      sub
      open
      width={480}
      title={<DialogTitle icon={SquarePlus}>插入画布 · {title}</DialogTitle>}
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={onClose}>
            取消
          </Button>
          <Button loading={isBusy} onClick={insert}>
            插入
          </Button>
        </>
      }
    >
      <div className="cx-column">
        <OptionCards label="插入为" options={options} value={kind} onChange={setKind} />
        {isRemote && <Banner variant="warn">{remoteAudioWarning}</Banner>}
        {isBusy && kind === 'video' && (
          <p role="status" className="cx-note">
            正在合成视频，请稍候…
          </p>
        )}
      </div>
    </Modal>
  );
}
