import { CircleAlert, Music2 } from 'lucide-react';
import { useState } from 'react';
import { titleToNodeName } from '@/canvas/model/nodeNames';
import { Button } from '@/kit/controls/Button';
import { toast } from '@/kit/dialogs/toast';
import { Spinner } from '@/kit/status/Loading';
import { useOrderNote } from '@/orders/notes';
import { saveFileAs } from '@/storage/media/download/saveFileAs';
import { readMusicArchive } from '../../media/musicFiles';
import { songTitle } from '../../model/labels';
import type { MusicStems, MusicWork } from '../../model/musicWork';
import { canvasNotReady, insertSongAudio } from '../insert/insertSong';
import { useLibraryAudioSave } from '../library/LibrarySaveProvider';
import { type StemActions, StemRow } from './StemRow';
import { StemSelectionBar } from './StemSelectionBar';
import { startStems } from './startStems';
import type { StemItem } from './stemItems';
import { expectedTracks } from './stemModes';
import styles from './stems.module.css';
import { useStemItems } from './useStemItems';
import { zipStems } from './zipStems';

interface SongStemsSectionProps {
  record: MusicWork;
  /** The music node beside which tracks are put on the canvas. */
  nodeId: string;
}

/** The tracks that a song was split into. Nothing for a song that never was. */
export function SongStemsSection({ record, nodeId }: SongStemsSectionProps) {
  const { stems } = record;
  if (!stems) return null;
  const { status, mode, prevMode } = stems;
  const tracksOf = (done: MusicStems) => (
    <Tracks key={`${record.id} ${done.mode}`} record={record} stems={done} nodeId={nodeId} />
  );
  if (status === 'done') return tracksOf(stems);
  return (
    <>
      <section className={styles.section} aria-label="音轨">
        <Head mode={mode} />
        {status === 'generating' ? (
          <Pending id={record.id} mode={mode} />
        ) : (
          <Failure record={record} stems={stems} />
        )}
      </section>
      {prevMode && tracksOf({ ...stems, mode: prevMode, status: 'done', failReason: undefined })}
    </>
  );
}

const Head = ({ mode, children }: { mode: string; children?: React.ReactNode }) => (
  <h5 className={styles.head}>
    音轨<span className={styles.format}>{mode} 轨</span>
    {children}
  </h5>
);

function Pending({ id, mode }: { id: string; mode: string }) {
  const waitsFor = useOrderNote({ id, part: 'stems' });
  return (
    <>
      <p role="status" className="cx-row cx-note">
        <Spinner size={14} />
        {waitsFor ?? `正在分离音轨（${mode} 轨）`}
      </p>
      <ul className={styles.list}>
        {expectedTracks(mode).map(name => (
          <li key={name} className={`cx-row ${styles.pending}`}>
            <Music2 size={16} aria-hidden />
            <span className="cx-grow cx-cut">{name}</span>
            <Spinner size={14} />
          </li>
        ))}
      </ul>
    </>
  );
}

function Failure({ record, stems }: { record: MusicWork; stems: MusicStems }) {
  const [isBusy, setBusy] = useState(false);
  async function retry() {
    setBusy(true);
    await startStems(record.id, stems.mode);
    setBusy(false);
  }
  return (
    <>
      <p role="alert" className={`cx-row cx-note ${styles.error}`}>
        <CircleAlert size={14} aria-hidden />
        音轨分离未成功：{stems.failReason || '请稍后重试'}
      </p>
      <Button size="sm" variant="secondary" loading={isBusy} onClick={retry}>
        重试
      </Button>
    </>
  );
}

/** A failure of an action shows as a toast; what was cancelled shows nothing. */
async function tell(action: Promise<unknown>, failure: string): Promise<void> {
  await action.catch(error => toast.failure(failure, error));
}

async function saveAs(fileName: string, content: Parameters<typeof saveFileAs>[1], done = '已保存') {
  const isSaved = (await saveFileAs(fileName, content)) === 'saved';
  if (isSaved) toast.success(done);
  return isSaved;
}

function Tracks({ record, stems, nodeId }: { record: MusicWork; stems: MusicStems; nodeId: string }) {
  const { items, archive } = useStemItems(stems);
  const saveAudio = useLibraryAudioSave();
  const [activeKey, setActiveKey] = useState<string>();
  const [chosen, setChosen] = useState<ReadonlySet<string>>();
  const [isSaving, setSaving] = useState(false);
  const title = songTitle(record);
  const nameOf = (item: StemItem) => `${title} · ${item.name}`;
  const isReady = archive.status === 'idle' || archive.status === 'ready';

  async function insert(item: StemItem) {
    const audio = await item.store();
    // A long title is cut short, but not the track's name, which tells the nodes apart.
    const nodeName = titleToNodeName(title, ` · ${item.name}`);
    if (insertSongAudio(nodeId, audio, nameOf(item), nodeName)) toast.success('已作为音频节点插入画布');
    else toast.error(canvasNotReady);
  }
  const actions: StemActions = {
    download: item => tell(saveAs(`${nameOf(item)}.${item.extension}`, item.read), '下载失败'),
    insert: item => tell(insert(item), '插入失败'),
    saveToLibrary: saveAudio
      ? item =>
          tell(
            item.store().then(audio => saveAudio(audio, nameOf(item))),
            '存入资产库失败',
          )
      : undefined,
  };

  async function saveChosen() {
    const wanted = items.filter(({ key }) => chosen?.has(key));
    if (wanted.length === 0) return toast.error('请先勾选要下载的音轨');
    setSaving(true);
    const save = async () => {
      if (await saveAs(`${title}-分轨.zip`, async () => zipStems(wanted), '已保存分轨压缩包'))
        setChosen(undefined);
    };
    await tell(save(), '下载失败');
    setSaving(false);
  }

  function choose(key: string, isChosen: boolean) {
    const next = new Set(chosen);
    if (isChosen) next.add(key);
    else next.delete(key);
    setChosen(next);
  }
  const all = new Set(items.map(({ key }) => key));

  return (
    <section className={styles.section} aria-label="音轨">
      <Head mode={stems.mode}>
        {isReady && items.length > 0 && !chosen && (
          <Button size="sm" variant="ghost" onClick={() => setChosen(all)}>
            批量下载
          </Button>
        )}
      </Head>
      {stems.status === 'done' && stems.failReason && <p className="cx-row cx-note">{stems.failReason}</p>}
      {archive.status === 'loading' && (
        <p role="status" className="cx-row cx-note">
          <Spinner size={14} />
          正在读取分轨压缩包
        </p>
      )}
      {archive.status === 'error' && <BrokenArchive stems={stems} title={title} message={archive.message} />}
      {chosen && (
        <StemSelectionBar
          chosen={chosen.size}
          all={items.length}
          isSaving={isSaving}
          onChooseAll={isAll => setChosen(isAll ? all : new Set())}
          onCancel={() => setChosen(undefined)}
          onSave={saveChosen}
        />
      )}
      <ul className={styles.list}>
        {items.map(item => (
          <StemRow
            key={item.key}
            item={item}
            actions={actions}
            isActive={item.key === activeKey}
            onActive={isActive =>
              setActiveKey(current => (isActive ? item.key : current === item.key ? undefined : current))
            }
            selection={
              chosen && {
                isChosen: chosen.has(item.key),
                choose: isChosen => choose(item.key, isChosen),
              }
            }
          />
        ))}
      </ul>
    </section>
  );
}

interface BrokenArchiveProps {
  stems: MusicStems;
  title: string;
  message: string;
}

function BrokenArchive({ stems: { archive }, title, message }: BrokenArchiveProps) {
  return (
    <>
      <p role="alert" className={`cx-row cx-note ${styles.error}`}>
        <CircleAlert size={14} aria-hidden />
        无法读取分轨压缩包：{message}
      </p>
      {archive && (
        <Button
          size="sm"
          variant="secondary"
          onClick={() =>
            tell(
              saveAs(`${title}-分轨.zip`, () => readMusicArchive(archive)),
              '下载失败',
            )
          }
        >
          下载分轨压缩包
        </Button>
      )}
    </>
  );
}
