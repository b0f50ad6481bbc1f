import { type ChangeEvent, useRef } from 'react';
import { Button } from '@/kit/controls/Button';
import { Tabs } from '@/kit/controls/Tabs';
import { Banner } from '@/kit/status/Banner';
import type { WorkbenchBridge } from '../../bridge/bridgeClient';
import { useEditor } from '../../core/hooks/useEditor';
import { PanelView } from '../../ui/PanelView';
import { SettingsActionCard } from '../../ui/SettingsActionCard';
import styles from './captions.module.css';
import {
  type CaptionTaskState,
  importCaptions,
  isAnyTaskBusy,
  transcribeTimeline,
  useCaptionTasks,
  writeCaption,
} from './captionTasks';

function CaptionTaskStatus({ error, warnings = [] }: CaptionTaskState) {
  if (error) return <Banner variant="err">{error}</Banner>;
  return (
    warnings.length > 0 && (
      <Banner variant="warn">
        <ul>
          {warnings.map(warning => (
            <li key={warning}>{warning}</li>
          ))}
        </ul>
      </Banner>
    )
  );
}

function CreateCaptionsPanel() {
  const editor = useEditor();
  const step = useCaptionTasks(tasks => tasks.create.step);
  const disabled = useCaptionTasks(isAnyTaskBusy);
  const picker = useRef<HTMLInputElement>(null);
  function importPicked({ currentTarget: input }: ChangeEvent<HTMLInputElement>) {
    const [file] = input.files ?? [];
    input.value = '';
    if (file) void importCaptions(editor, file);
  }
  return (
    <>
      <SettingsActionCard
        title="手动写字幕"
        description="在播放头处新建一条字幕，自行输入内容"
        action="开始使用"
        disabled={disabled}
        onClick={() => writeCaption(editor)}
      />
      <SettingsActionCard
        title="导入本地字幕"
        description="支持 SRT、LRC、ASS、TXT 字幕"
        action={step ?? '开始导入'}
        busy={Boolean(step)}
        disabled={disabled}
        onClick={() => picker.current?.click()}
      />
      <input ref={picker} type="file" hidden accept=".srt,.lrc,.ass,.ssa,.txt" onChange={importPicked} />
    </>
  );
}

function TranscribePanel({ bridge }: { bridge?: WorkbenchBridge }) {
  const editor = useEditor();
  const step = useCaptionTasks(tasks => tasks.recognize.step);
  const isBusy = useCaptionTasks(isAnyTaskBusy);
  const hindrance = useEditor(
    ({ diagnostics }) => diagnostics.getActive({ scope: 'transcription' })[0]?.message,
  );
  return (
    <>
      <b>识别时间线人声，自动生成字幕</b>
      <p className={styles.notice}>时间线的声音会上传到语音识别服务，并从账户余额中计费。</p>
      <Button
        loading={Boolean(step)}
        disabled={isBusy || Boolean(hindrance)}
        onClick={() => transcribeTimeline(editor, bridge)}
      >
        {step ?? '生成字幕'}
      </Button>
      {hindrance && !step && <Banner variant="warn">{hindrance}</Banner>}
    </>
  );
}

const tabs = [
  { value: 'create', label: '新建字幕' },
  { value: 'recognize', label: '智能识别' },
] as const;

export function CaptionsPanel({ bridge }: { bridge?: WorkbenchBridge }) {
  const tasks = useCaptionTasks();
  return (
    <PanelView title="字幕" contentClassName={styles.panel}>
      <Tabs value={tasks.shown} tabs={tabs} onChange={shown => useCaptionTasks.setState({ shown })} />
      {tasks.shown === 'create' ? <CreateCaptionsPanel /> : <TranscribePanel bridge={bridge} />}
      <CaptionTaskStatus {...tasks[tasks.shown]} />
    </PanelView>
  );
}
