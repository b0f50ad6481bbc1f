/*
 * Draws the controls for the open audio edit: the chosen range when trimming, or a slider, a field
 * and step buttons for the speed. The speed has no copy here apart from a half-typed draft; each
 * control sends a new speed to setSpeed, and the store's value comes back through the props. The
 * button's text and its refusal come from validateAudioEdit, which submitAudioEdit asks again
 * before it orders anything. Cancelling closes the node tool, and the store ends the edit in
 * response.
 */
import { Gauge, Minus, Plus, Scissors, X } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { closeNodeTool } from '@/canvas/nodes/tools/nodeTool';
import type { TimeRange } from '@/common/bridge/mediaOpsApi';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { Slider } from '@/kit/controls/Slider';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import { formatClipTime, formatSpeed, speedRange } from '../../clips/times';
import { setSpeed, submitAudioEdit, useAudioEdit, useSoundDuration } from './audioEdit';
import styles from './audioEditBar.module.css';
import {
  type AudioEditMode,
  positionOfSpeed,
  readSpeed,
  speedAtPosition,
  speedSteps,
  stepSpeed,
  validateAudioEdit,
} from './rules';

interface SpeedProps {
  speed: number;
  onSpeedChange(speed: number): void;
}

/** A field for the speed. The typed number counts when the field is left. */
function SpeedField({ speed, onSpeedChange }: SpeedProps) {
  // Undefined means that nothing is being typed, and the field then shows the formatted speed. An
  // empty string is a draft too, so the field can be cleared while typing.
  const [draft, setDraft] = useState<string>();
  function commit() {
    // Without a draft this reads an empty text, which gives undefined, so merely passing through
    // the field leaves the speed alone.
    const typed = readSpeed(draft ?? '');
    // Cleared even if the text is no number: a typed "abc" vanishes and the current speed shows
    // again.
    setDraft(undefined);
    if (typed !== undefined) onSpeedChange(typed);
  }
  function onKeyDown(event: KeyboardEvent) {
    // An Enter or Escape that belongs to an input method's composition must not commit the number
    // or close the tool.
    if (isComposingKey(event) || !['Enter', 'Escape'].includes(event.key)) return;
    event.preventDefault();
    // The focus stays in the field. A later blur commits again, but finds no draft and changes
    // nothing.
    if (event.key === 'Enter') return commit();
    event.stopPropagation();
    closeNodeTool();
  }
  return (
    <TextField
      className={styles.field}
      aria-label="自定义速度"
      inputMode="decimal"
      value={draft ?? formatSpeed(speed)}
      onChange={setDraft}
      onBlur={commit}
      onKeyDown={onKeyDown}
    />
  );
}

function SpeedControls({ speed, onSpeedChange }: SpeedProps) {
  const step = (label: string, direction: 1 | -1, icon: typeof Plus) => {
    const Icon = icon;
    // From 1.03 upwards, 20.6 twentieths become 21, so 1.05 is next. At an end of the range the
    // normalized result equals the current speed, which disables the button.
    const next = stepSpeed(speed, direction);
    return (
      <IconButton
        size="sm"
        label={label}
        title={label}
        disabled={next === speed}
        onClick={() => onSpeedChange(next)}
      >
        <Icon size={13} />
      </IconButton>
    );
  };
  // The slider works in whole positions from 0 to speedSteps, not in speeds, and equal distances
  // multiply the speed equally. A typed speed between two positions shows at the nearest one, but
  // keeps its exact value until the slider is moved.
  return (
    <>
      <span className="cx-fine">{formatSpeed(speedRange.min)}×</span>
      <Slider
        className={styles.slider}
        aria-label="速度"
        min={0}
        max={speedSteps}
        step={1}
        ticks={[0.25, 0.5, 1, 2, 4].map(positionOfSpeed)}
        showValue={false}
        value={positionOfSpeed(speed)}
        onChange={position => onSpeedChange(speedAtPosition(position))}
      />
      <span className="cx-fine">{formatSpeed(speedRange.max)}×</span>
      <SpeedField speed={speed} onSpeedChange={onSpeedChange} />
      {step('降低速度', -1, Minus)}
      {step('提高速度', 1, Plus)}
    </>
  );
}

interface AudioEditBarProps extends SpeedProps {
  mode: AudioEditMode;
  selection: TimeRange | null;
  /**
   * In seconds, and 0 while the player hasn't reported a length. Generating is refused until then.
   */
  duration: number;
  onCancel(): void;
  onGenerate(): void;
}

const modes = { trim: { name: '截取', Icon: Scissors }, speed: { name: '变速', Icon: Gauge } };

export function AudioEditBar(props: AudioEditBarProps) {
  const { mode, selection, speed, onSpeedChange, onCancel, onGenerate } = props;
  usePanelTracking('tool.audio-editor');
  const { name, Icon } = modes[mode];
  const { label, refusal } = validateAudioEdit(props);
  return (
    <section className={styles.bar} aria-label={`音频${name}`} data-workbench-history-root>
      <IconButton size="sm" label="退出音频编辑" title="退出音频编辑" onClick={onCancel}>
        <X size={14} />
      </IconButton>
      <b className={styles.mode}>
        <Icon size={14} aria-hidden />
        {name}
      </b>
      {mode === 'trim' ? (
        <>
          <output className={styles.range}>
            {formatClipTime(selection?.start ?? 0)} - {formatClipTime(selection?.end ?? 0)}
          </output>
          <span className="cx-fine" title="按 I 或 O，把播放位置设为起点或终点">
            I / O 设起点和终点
          </span>
        </>
      ) : (
        <SpeedControls speed={speed} onSpeedChange={onSpeedChange} />
      )}
      <Button size="sm" disabled={refusal !== undefined} title={refusal} onClick={onGenerate}>
        {label}
      </Button>
    </section>
  );
}

/** The panel under the node whose sound is being edited. */
export function AudioEditPanel({ node: { id } }: { node: NodeView }) {
  const edit = useAudioEdit(state => state.edit);
  const duration = useSoundDuration(id);
  // The store holds a single edit for the whole canvas, so the panel of another node draws
  // nothing. With no edit at all the comparison fails as well.
  if (edit?.nodeId !== id) return null;
  return (
    <AudioEditBar
      {...edit}
      duration={duration}
      onSpeedChange={setSpeed}
      onCancel={closeNodeTool}
      onGenerate={submitAudioEdit}
    />
  );
}
