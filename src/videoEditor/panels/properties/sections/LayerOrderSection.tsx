import { useEditor } from '../../../core/hooks/useEditor';
import { getTrackLayer } from '../../../timeline/placement/trackSlots';
import { Section, SectionContent } from '../../../ui/Section';
import { Field, Fields } from '../params/ParamRow';
import paramStyles from '../params/params.module.css';
import styles from './sections.module.css';

/** The timeline counts the main track as a level. It can't be passed, so the numbers here begin above it. */
const MAIN_LEVEL = 1;

export function LayerOrderSection({ trackId }: { trackId: string }) {
  const { timeline } = useEditor();
  const { level, count } = useEditor(editor => getTrackLayer(editor.scenes.getActiveScene().tracks, trackId));
  const isMain = level === MAIN_LEVEL;
  const numbers = Array.from({ length: count - MAIN_LEVEL }, (_, index) => index + 1);
  if (!isMain && (level === null || numbers.length < 2)) return null;

  const levelButton = (number: number) => {
    const isCurrent = number + MAIN_LEVEL === level;
    return (
      <button
        key={number}
        type="button"
        aria-label={`移到第 ${number} 层`}
        aria-pressed={isCurrent}
        onClick={() => isCurrent || timeline.moveTrackToLevel({ trackId, level: number + MAIN_LEVEL })}
      >
        {number}
      </button>
    );
  };
  return (
    <Section sectionKey={`${trackId}:layer`}>
      <SectionContent className={paramStyles.inset}>
        <Fields>
          {isMain ? (
            <Field isWide label="层级">
              <p className="cx-note">主轨固定在画面最底层；要调层级，把片段拖到上方的副轨</p>
            </Field>
          ) : (
            <Field isWide label="层级（数字越大越靠前）">
              <div className={styles.levels}>{numbers.map(levelButton)}</div>
            </Field>
          )}
        </Fields>
      </SectionContent>
    </Section>
  );
}
