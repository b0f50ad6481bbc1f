import { useRef, useState } from 'react';
import { ToolboxDialog } from './ToolboxDialog';
import { type MetaFormHandle, type MetaFormInputs, ToolboxMetaForm } from './ToolboxMetaForm';

/** Changes what is said about a saved toolbox. */
export function ToolboxEditModal({
  open,
  title,
  ...inputs
}: MetaFormInputs & { open: boolean; title: string }) {
  const form = useRef<MetaFormHandle>(null);
  const [isSaving, setSaving] = useState(false);
  if (!open) return null;
  return (
    <ToolboxDialog
      title={title}
      submitLabel="保存"
      isSaving={isSaving}
      onSubmit={() => form.current?.submit()}
      onClose={inputs.onClose}
    >
      <ToolboxMetaForm {...inputs} ref={form} isSaving={isSaving} onSavingChange={setSaving} />
    </ToolboxDialog>
  );
}
