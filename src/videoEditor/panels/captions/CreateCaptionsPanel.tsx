import { chooseFiles } from '@/kit/chooseFiles';
import { useEditor } from '../../core/hooks/useEditor';
import { PanelView } from '../../ui/PanelView';
import { SettingsActionCard } from '../../ui/SettingsActionCard';
import { CaptionTaskStatus } from './CaptionTaskStatus';
import styles from './captions.module.css';
import { importCaptions, isAnyTaskBusy, useCaptionTasks, writeCaption } from './captionTasks';

export function CreateCaptionsPanel() {
  const editor = useEditor();
  const task = useCaptionTasks(tasks => tasks.create);
  const disabled = useCaptionTasks(isAnyTaskBusy);
  return (
    <PanelView title="新建字幕" contentClassName={styles.content}>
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
        action={task.step ?? '开始导入'}
        busy={Boolean(task.step)}
        disabled={disabled && !task.step}
        onClick={() => chooseFiles('.srt,.lrc,.ass,.ssa,.txt', ([file]) => importCaptions(editor, file))}
      />
      <CaptionTaskStatus state={task} />
    </PanelView>
  );
}
