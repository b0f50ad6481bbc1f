import type { EffectElement } from '../../../model/elements';
import { type ElementProps, useElementPreviewEdit } from '../params/useElementPreviewEdit';
import { TabHeader } from '../TabHeader';
import { EffectParamsSection } from './EffectParamsSection';

export function EffectElementProperties({ element, trackId }: ElementProps<EffectElement>) {
  const edit = useElementPreviewEdit({ trackId, elementId: element.id, fallback: element });
  const { id, effectType, params } = edit.renderElement;
  return (
    <>
      <TabHeader title="特效" />
      <EffectParamsSection
        effect={{ id, type: effectType, params, enabled: true }}
        previewParam={key => value => edit.previewUpdates({ params: { ...params, [key]: value } })}
        onCommit={edit.commit}
        onCancel={edit.discard}
      />
    </>
  );
}
