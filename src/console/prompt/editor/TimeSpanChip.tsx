import { type FocusEvent, use, useState } from 'react';
import { formatSpanTime, timeSpanProblem } from '../text/timeSpans';
import type { TimeSpan } from '../text/tokens';
import { ChipContext, type ChipProps } from './Chips';
import styles from './chips.module.css';

/** Events of the fields that the editor around them would take for its own. */
const ownEvents = [
  ...['keydown', 'keypress', 'keyup', 'beforeinput', 'input', 'copy', 'cut', 'paste', 'drop', 'dragstart'],
  ...['compositionstart', 'compositionupdate', 'compositionend', 'click', 'mousedown', 'pointerdown'],
];

const leaveOnEnter = (event: KeyboardEvent) => {
  if (event.key === 'Enter' && !event.isComposing && event.target instanceof HTMLElement) event.target.blur();
};

/** Keeps a field's keys, words and undo from the editor, which listens on the elements around it. */
function keepEvents(field: HTMLInputElement) {
  const stops = new AbortController();
  const { signal } = stops;
  for (const name of ownEvents) field.addEventListener(name, event => event.stopPropagation(), { signal });
  field.addEventListener('keydown', leaveOnEnter, { signal });
  return () => stops.abort();
}

const fields = [
  { name: 'start', placeholder: '开始', label: '开始时间（秒）' },
  { name: 'end', placeholder: '结束', label: '结束时间（秒）' },
] as const;

const problemWords = { 'missing-start': '没填开始时间', reversed: '结束时间早于开始时间' };

const spanIn = (chip: HTMLElement): TimeSpan => {
  const timeIn = (name: string) =>
    formatSpanTime(chip.querySelector<HTMLInputElement>(`[data-field=${name}]`)?.value ?? '');
  return { start: timeIn('start'), end: timeIn('end') };
};

/** A time span whose start and end are written in the chip itself. */
export function TimeSpanChip({ token, nodeKey }: ChipProps) {
  const host = use(ChipContext);
  const { start, end } = token.timeSpan ?? { start: '', end: '' };
  const [problem, setProblem] = useState(() => timeSpanProblem({ start, end }));

  function commit({ currentTarget, relatedTarget }: FocusEvent<HTMLElement>) {
    // The other field belongs to the same span, and a new text would take it from under the user.
    if (currentTarget.contains(relatedTarget)) return;
    const span = spanIn(currentTarget);
    setProblem(timeSpanProblem(span));
    if (span.start !== start || span.end !== end) host?.changeTimeSpan(nodeKey, span);
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only listens to its fields, and can be dragged.
    <span
      draggable
      className={styles.timeSpan}
      data-invalid={problem !== undefined || undefined}
      title={problem && problemWords[problem]}
      data-start={start}
      data-end={end}
      onBlur={commit}
      onDragStart={({ dataTransfer }) => {
        host?.setDragged(nodeKey);
        dataTransfer.effectAllowed = 'move';
      }}
      onDragEnd={() => host?.setDragged(undefined)}
    >
      [
      {fields.map(({ name, placeholder, label }, index) => (
        <span key={name}>
          {index > 0 && ':'}
          <input
            ref={keepEvents}
            className={`ts-input ${styles.timeField}`}
            data-field={name}
            size={4}
            inputMode="decimal"
            aria-label={label}
            placeholder={placeholder}
            defaultValue={name === 'start' ? start : end}
          />
        </span>
      ))}
      ]
    </span>
  );
}
