/*
 * Offers the output canvas size as a menu: the original size, a custom size with two number
 * fields, and the presets grouped by orientation. useCanvasSizeSettings supplies the current size,
 * the mode and the drafts, and from these the component derives which entry is pressed and what
 * the trigger reads. A click goes back to the hook through selectPreset or selectCustom.
 */
import { Check } from 'lucide-react';
import { Fragment, type ReactNode } from 'react';
import { NumberField } from '@/kit/number/NumberField';
import { fieldPropsOf } from '@/kit/number/useEditableValue';
import { Popover } from '@/kit/overlays/Popover';
import type { CanvasSize } from '../../model/project';
import { AspectRatioIcon } from '../../panels/settings/AspectRatioIcon';
import { canvasPresets, findCanvasPreset, sameCanvasSize } from '../../panels/settings/canvasPresets';
import { useCanvasSizeSettings } from '../../panels/settings/useCanvasSizeSettings';
import { focusOnMount } from '../../ui/onMount';
import styles from './ratioMenu.module.css';
import { ToolbarMenu } from './ToolbarMenu';

interface RatioMenuItemProps {
  label: string;
  icon?: ReactNode;
  isSelected: boolean;
  disabled?: boolean;
  onClick(): void;
}

/**
 * The rest props take onClick and disabled straight to the button. The first span is rendered even
 * without its check, so the label keeps its place among the children.
 */
function RatioMenuItem({ label, icon, isSelected, ...button }: RatioMenuItemProps) {
  return (
    <button {...button} type="button" className={styles.item} aria-pressed={isSelected}>
      <span>{isSelected && <Check size={14} aria-hidden />}</span>
      {label}
      {icon}
    </button>
  );
}

export function CanvasRatioMenu() {
  const {
    currentCanvasSize,
    canvasSizeMode,
    originalCanvasSize,
    selectPreset,
    selectCustom,
    widthDraft,
    heightDraft,
  } = useCanvasSizeSettings();
  const isCustom = canvasSizeMode === 'custom';
  const preset = findCanvasPreset(currentCanvasSize);
  // A preset wins over the original: if both have the current size, the preset's entry is pressed
  // and this one is not. Custom mode rules out both, even when the numbers happen to match.
  const isOriginal = !isCustom && !preset && sameCanvasSize(currentCanvasSize, originalCanvasSize);
  // The preset's ratio comes first, then 原始, and what matches neither falls through to 自定义.
  const value = (!isCustom && preset?.ratio) || (isOriginal ? '原始' : '自定义');

  return (
    <ToolbarMenu name="比例" value={value} label="输出画面比例" title="输出画面比例（决定导出视频的尺寸）">
      {popover => {
        // Choosing a size closes the popover. The 自定义 entry calls selectCustom without this step,
        // because its two size fields appear inside the same popover and have to stay reachable.
        function choose(canvasSize: CanvasSize) {
          selectPreset({ canvasSize });
          popover.onClose();
        }
        return (
          <Popover {...popover}>
            <div
              ref={focusOnMount}
              tabIndex={-1}
              role="dialog"
              aria-label="输出画面比例"
              className={`cx-panel ${styles.menu}`}
            >
              <div className={styles.heading}>输出画面比例</div>
              <RatioMenuItem
                label="适应 (原始)"
                isSelected={isOriginal}
                disabled={!originalCanvasSize}
                onClick={() => originalCanvasSize && choose(originalCanvasSize)}
              />
              <RatioMenuItem label="自定义" isSelected={isCustom} onClick={selectCustom} />
              {isCustom && (
                <div className={styles.size}>
                  <NumberField aria-label="画布宽度" {...fieldPropsOf(widthDraft)} />
                  ×
                  <NumberField aria-label="画布高度" {...fieldPropsOf(heightDraft)} />
                </div>
              )}
              {['landscape', 'portrait'].map(orientation => (
                <Fragment key={orientation}>
                  <hr />
                  {canvasPresets
                    .filter(entry => entry.orientation === orientation)
                    .map(entry => (
                      <RatioMenuItem
                        key={entry.label}
                        label={entry.label}
                        icon={<AspectRatioIcon ratio={entry.ratio} />}
                        isSelected={!isCustom && entry === preset}
                        onClick={() => choose(entry)}
                      />
                    ))}
                </Fragment>
              ))}
            </div>
          </Popover>
        );
      }}
    </ToolbarMenu>
  );
}
