import { Button } from '@/kit/controls/Button';
import { useEditor } from '../../../core/hooks/useEditor';
import { COLOR_PARAM_KEYS } from '../../../params/colorAdjustment';
import { originalAdjustmentParams } from '../../adjustments/adjustmentPresets';
import { applyColorParams } from '../../adjustments/applyColorParams';
import { ElementParamsSection } from '../params/ElementParamsSection';
import type { ElementProps } from '../params/useElementPreviewEdit';
import { TabHeader } from '../TabHeader';

export function ColorAdjustmentsSection({ element, trackId }: ElementProps) {
  const editor = useEditor();
  const reset = () =>
    applyColorParams(editor, [{ trackId, elementId: element.id }], originalAdjustmentParams());
  return (
    <>
      <TabHeader title="调色">
        <Button variant="ghost" size="sm" onClick={reset}>
          重置
        </Button>
      </TabHeader>
      <ElementParamsSection
        element={element}
        trackId={trackId}
        paramKeys={COLOR_PARAM_KEYS}
        sectionKey="color"
      />
    </>
  );
}
