import { useRef } from 'react';
import { classNames } from '@/kit/classNames';
import { ColorPickerPopover } from '@/kit/color/ColorPickerPopover';
import { digitsOf } from '@/kit/color/colorValue';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import { useEditor } from '../../core/hooks/useEditor';
import { DEFAULT_BACKGROUND_COLOR } from '../../model/defaults';
import type { ProjectBackground } from '../../model/project';
import { BLUR_INTENSITY_PRESETS } from '../../render/background';
import { Section, SectionContent, SectionHeader } from '../../ui/Section';
import { BlurPreview } from './BlurPreview';
import { BACKGROUND_SETS, COLOR_PRESETS } from './backgroundSets';
import styles from './backgrounds.module.css';

/** Chooses what shows behind the clips: a colour, a gradient, or the main track's own picture, blurred. */
export function BackgroundsPanel() {
  const { project } = useEditor();
  const current = useEditor(editor => editor.project.getActive().settings.background);
  const choose = (background: ProjectBackground) => project.updateSettings({ settings: { background } });
  const color = current.type === 'color' ? current.color : undefined;
  const isCurrent = (value: string) => value.toLowerCase() === color?.toLowerCase();

  return (
    <>
      <Section collapsible sectionKey="background-blur">
        <SectionHeader>模糊</SectionHeader>
        <SectionContent className={styles.swatches}>
          {BLUR_INTENSITY_PRESETS.map(blur => (
            <BlurPreview
              key={blur.value}
              blur={blur}
              isSelected={current.type === 'blur' && current.blurIntensity === blur.value}
              onSelect={() => choose({ type: 'blur', blurIntensity: blur.value })}
            />
          ))}
        </SectionContent>
      </Section>
      {BACKGROUND_SETS.map(({ id, title, backgrounds }) => (
        <Section key={id} collapsible defaultOpen={false} sectionKey={`settings:background-${id}`}>
          <SectionHeader>{title}</SectionHeader>
          <SectionContent className={styles.swatches}>
            {backgrounds === COLOR_PRESETS && (
              <CustomBackgroundColor
                currentBackgroundColor={color ?? DEFAULT_BACKGROUND_COLOR}
                isSelected={color !== undefined && !COLOR_PRESETS.some(isCurrent)}
              />
            )}
            {backgrounds.map(value => (
              <button
                key={value}
                type="button"
                aria-label={`选择背景 ${value}`}
                aria-pressed={isCurrent(value)}
                className={styles.swatch}
                style={{ background: value }}
                onClick={() => choose({ type: 'color', color: value })}
              />
            ))}
          </SectionContent>
        </Section>
      ))}
    </>
  );
}

function CustomBackgroundColor({
  currentBackgroundColor,
  isSelected,
}: {
  currentBackgroundColor: string;
  isSelected: boolean;
}) {
  const { project } = useEditor();
  const { button, popover } = usePopoverButton('dialog');
  const beforeDrag = useRef<ProjectBackground>(undefined);
  const show = (background: ProjectBackground) =>
    project.updateSettings({ settings: { background }, pushHistory: false });

  function preview(digits: string) {
    beforeDrag.current ??= project.getActive().settings.background;
    show({ type: 'color', color: `#${digits}` });
  }
  function commit(digits: string) {
    // The step remembers what it finds, and that must be the background from before the drag.
    if (beforeDrag.current) show(beforeDrag.current);
    beforeDrag.current = undefined;
    project.updateSettings({ settings: { background: { type: 'color', color: `#${digits}` } } });
  }
  // The picker can make nothing of a gradient.
  const picked = digitsOf(currentBackgroundColor) ?? digitsOf(DEFAULT_BACKGROUND_COLOR);

  return (
    <>
      <button
        {...button}
        type="button"
        aria-label="选择自定义背景色"
        aria-pressed={isSelected}
        className={classNames(styles.swatch, styles.custom)}
      >
        <span style={{ background: currentBackgroundColor }} />
      </button>
      <ColorPickerPopover {...popover} side="right" value={picked} onChange={preview} onChangeEnd={commit} />
    </>
  );
}
