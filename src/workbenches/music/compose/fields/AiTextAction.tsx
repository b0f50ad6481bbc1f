import { useState } from 'react';
import { errorMessage } from '@/common/errors';
import { TextModelPopover } from '@/generation/panels/TextModelPopover';
import { type TextModelUse, useTextModelChoice } from '@/generation/panels/textModelChoice';
import { toast } from '@/kit/dialogs/toast';
import type { SongForm } from './songForm';

interface AiTextActionProps extends Pick<SongForm, 'whileWriting'> {
  use: TextModelUse;
  label: string;
  actionLabel: string;
  modelLabel: string;
  /** The text that it starts from. */
  input: string;
  emptyMessage: string;
  failureLabel: string;
  successMessage: string;
  disabled?: boolean;
  ask(modelId: string): Promise<string>;
  onResult(text: string): void;
  onBusyChange?(isBusy: boolean): void;
}

/** Has a text model of the user's choice write or rewrite a field. */
export function AiTextAction(props: AiTextActionProps) {
  const { use, label, actionLabel, modelLabel, disabled } = props;
  const choice = useTextModelChoice(use);
  const [isBusy, setBusy] = useState(false);

  function showBusy(isOn: boolean) {
    setBusy(isOn);
    props.onBusyChange?.(isOn);
  }

  async function run() {
    const { modelId } = choice;
    if (isBusy || !modelId) return;
    if (!props.input.trim()) return toast.info(props.emptyMessage);
    showBusy(true);
    try {
      const text = await props.whileWriting(() => props.ask(modelId));
      // First: what the field has to say of the change goes before it.
      toast.success(props.successMessage);
      props.onResult(text);
    } catch (error) {
      toast.error(`${props.failureLabel}：${errorMessage(error)}`);
    } finally {
      showBusy(false);
    }
  }

  return (
    <TextModelPopover
      {...choice}
      {...{ label, actionLabel, modelLabel, disabled }}
      modelAriaLabel={modelLabel}
      priceModelId={choice.modelId}
      variant="ghost"
      busy={isBusy}
      onRun={() => void run()}
    />
  );
}
