/*
 * Draws the state of one speech run: its failure, the waiting time, the finished sound with its
 * actions, or a hint when there is none of these. `SpeechResultPanel` reads the run and hands the
 * result to `ResultAudio`, while `useNewResult` watches that same result to scroll to it and mark
 * it for a moment. Downloading and importing are called directly; saving to the library goes out
 * as a window event.
 */
import { Download, FolderPlus, ImageDown } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { Spinner } from '@/kit/status/Loading';
import { useHeard } from '@/kit/useHeard';
import { useSecondsSince } from '@/kit/useSecondsSince';
import { AudioPlayer } from '@/library/audio/AudioPlayer';
import { useOrderNote } from '@/orders/notes';
import { SpeechErrorPanel } from '../../failure/SpeechErrorPanel';
import { titleOfSound } from '../../history/speechTitle';
import { downloadSpeech } from '../../shell/downloadSpeech';
import { importAudioToCanvas } from '../../shell/importAudio';
import { type SpeechResult, type SpeechRun, speechPlace, useSpeechRun } from '../../stores/speechRun';
import '../../events';
import { PlazaPublishMenu } from './PlazaPublishMenu';
import styles from './result.module.css';

const highlightMs = 3000;

function Waiting({ startedAt, name }: { startedAt: number | undefined; name: string }) {
  const seconds = useSecondsSince(startedAt);
  // The note is looked up by the place made from the run's name, so it belongs to this run's
  // order. Without a note the general advice is shown.
  const waitsFor = useOrderNote(speechPlace(name));
  return (
    <div className={styles.waiting} role="status">
      <Spinner />
      <span>正在生成音频，已等待 {seconds} 秒</span>
      <small>{waitsFor ?? '文本越长耗时越久，请勿关闭窗口，完成后将在此处显示'}</small>
    </div>
  );
}

/** Brings a new result into view, and marks it for a while. */
function useNewResult(result: unknown) {
  const box = useRef<HTMLElement>(null);
  // Starts with the result present at mounting, so opening a page with an old sound neither
  // scrolls nor marks it.
  const known = useRef(result);
  const [isNew, setNew] = useState(false);
  useEffect(() => {
    // Results are compared by identity: a new object counts as new even if it holds the same
    // address.
    if (known.current === result) return;
    known.current = result;
    // A cleared result is remembered but not shown off. The next sound then differs from it and is
    // marked.
    if (!result) return;
    box.current?.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
    setNew(true);
    const timer = setTimeout(() => setNew(false), highlightMs);
    // Stops the timer of the earlier result, which would otherwise cut the next mark short. If a
    // second sound comes 2 seconds after the first, its mark ends at 5 seconds, not at 3.
    return () => clearTimeout(timer);
  }, [result]);
  return { box, isNew };
}

interface SpeechResultPanelProps<Result extends SpeechResult> {
  run: SpeechRun<Result>;
  onRetry(): void;
  /** The name of a downloaded file without its extension. Without this function it is named after the speech. */
  fileName?(): string;
  children?: ReactNode;
}

/** Shows what became of a speech page's last order: its sound, with the ways on from there, or its failure. */
export function SpeechResultPanel<Result extends SpeechResult>({
  run,
  onRetry,
  fileName,
  children,
}: SpeechResultPanelProps<Result>) {
  const { isGenerating, startedAt, result, failure } = useSpeechRun(run);
  const { box, isNew } = useNewResult(result);
  // `data-new` becomes undefined rather than false, because React would write `data-new="false"`
  // and a selector for the bare attribute would still match. The parts inside are tested one by
  // one, so a result can stand beside a failure or the waiting line if the run holds both.
  return (
    <section
      ref={box}
      className={styles.panel}
      data-new={isNew || undefined}
      data-speech-result
      aria-label="生成结果"
    >
      <SpeechErrorPanel failure={failure} onRetry={onRetry} />
      {isGenerating && <Waiting startedAt={startedAt} name={run.name} />}
      {result && <ResultAudio {...result} fileName={fileName} />}
      {result && children}
      {!isGenerating && !result && !failure && (
        <p className="cx-note">生成后音频将在此处预览，可下载或导入画布</p>
      )}
    </section>
  );
}

/**
 * `fileName` names the download only; the import and the library use the title of the sound. The
 * default also applies when the panel passes on an undefined `fileName`.
 */
function ResultAudio({
  audioUrl,
  fileName = () => titleOfSound(audioUrl),
  sourceNodeId,
}: SpeechResult & { fileName?: () => string }) {
  const [isImporting, setImporting] = useState(false);
  // Asks about the same event that the save button sends, so the two names must stay equal.
  const canSave = useHeard('tts-save-to-library');
  async function importIt() {
    setImporting(true);
    await importAudioToCanvas(audioUrl, titleOfSound(audioUrl), sourceNodeId);
    setImporting(false);
  }
  return (
    <>
      <AudioPlayer audioUrl={audioUrl} />
      <div className={`cx-wrap ${styles.actions}`}>
        <Button
          variant="ghost"
          size="sm"
          iconLeft={<Download />}
          onClick={() => void downloadSpeech(audioUrl, fileName())}
        >
          下载到本地
        </Button>
        {canSave && (
          <Button
            variant="ghost"
            size="sm"
            iconLeft={<FolderPlus />}
            onClick={() => sendWindowEvent('tts-save-to-library', { audioUrl, name: titleOfSound(audioUrl) })}
          >
            保存到资产库
          </Button>
        )}
        <PlazaPublishMenu audioUrl={audioUrl} />
        <Button size="sm" loading={isImporting} iconLeft={<ImageDown />} onClick={() => void importIt()}>
          导入画布
        </Button>
      </div>
    </>
  );
}
