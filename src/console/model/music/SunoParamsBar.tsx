import { TextField } from '@/kit/controls/TextField';
import { TogglePill } from '@/kit/controls/TogglePill';
import { ControlDivider } from '../../shell/ControlChip';
import { bindField } from '../controls/bindField';
import { Note, Pills } from '../controls/fields';
import { NumberInput } from '../controls/NumberInput';
import type { ConfigProps } from '../records';
import styles from './suno.module.css';
import { sunoModeDefaults, sunoModes, sunoVersions } from './sunoOptions';

interface SunoParamsBarProps extends ConfigProps {
  modelId: string;
  /** The selected songs that can be continued. */
  selectedAudioCount: number;
}

function Continuation({ config, setConfig, selectedAudioCount }: SunoParamsBarProps) {
  return (
    <>
      <NumberInput
        aria-label="从第几秒续写"
        placeholder="从结尾续写"
        title="从第几秒续写（不填则从歌曲结尾续写）"
        min={0}
        value={config.sunoContinueAt || undefined}
        onCommit={text => setConfig({ sunoContinueAt: Math.max(0, Number(text) || 0) })}
      />
      {selectedAudioCount > 0 ? (
        <Note tone="ok">已选中 {selectedAudioCount} 个音频节点</Note>
      ) : (
        <Note tone="warn">请先选中音频节点</Note>
      )}
    </>
  );
}

/** The settings of a song. Nothing for a model that makes no music. */
export function SunoParamsBar(props: SunoParamsBarProps) {
  const { modelId, config, setConfig } = props;
  if (modelId === 'suno_lyrics') {
    return (
      <div className={styles.bar}>
        生成歌词
        <Note>运行后生成文本节点</Note>
      </div>
    );
  }
  if (modelId !== 'suno_music') return null;
  const { sunoMode, sunoInstrumental } = config;
  const field = bindField(props);
  return (
    <div className={`${styles.bar} ${styles.song}`}>
      <Pills
        value={sunoMode}
        options={sunoModes}
        onChange={mode => {
          if (mode !== sunoMode) setConfig({ sunoMode: mode, sunoMv: sunoModeDefaults[mode] });
        }}
      />
      <ControlDivider />
      <Pills options={sunoVersions} {...field('sunoMv')} />
      <ControlDivider />
      <TogglePill
        active={sunoInstrumental}
        onClick={() => setConfig({ sunoInstrumental: !sunoInstrumental })}
      >
        纯音乐
      </TogglePill>
      {sunoMode !== 'inspiration' && (
        <>
          <TextField aria-label="标题" placeholder="标题" {...field('sunoTitle')} />
          <TextField aria-label="风格标签" placeholder="风格标签" {...field('sunoTags')} />
        </>
      )}
      {sunoMode === 'continue' && <Continuation {...props} />}
      {sunoMode === 'custom' && !sunoInstrumental && <Note>提示词将作为歌词或歌词草稿</Note>}
    </div>
  );
}
