import { useStore } from 'zustand';
import { orderText } from '@/generation/panels/askTextModel';
import { TextModelPopover } from '@/generation/panels/TextModelPopover';
import { type TextModelUse, useTextModelChoice } from '@/generation/panels/textModelChoice';
import { toast } from '@/kit/dialogs/toast';
import type { PaidOrder } from '@/models/transport/paidOrder';
import type { SongForm } from './songForm';

interface AiTextActionProps extends Pick<SongForm, 'writing'> {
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
  ask(modelId: string, order: PaidOrder): Promise<string>;
  onResult(text: string): void;
}

/** Has a text model of the user's choice write or rewrite a field. */
export function AiTextAction(props: AiTextActionProps) {
  const { use, label, actionLabel, modelLabel, disabled, writing } = props;
  const choice = useTextModelChoice(use);
  const isBusy = useStore(writing).includes(use);

  async function run() {
    const { modelId } = choice;
    if (isBusy || !modelId) return;
    if (!props.input.trim()) return toast.info(props.emptyMessage);
    writing.setState(uses => [...uses, use], true);
    try {
      const text = await orderText({ id: 'song-form', part: props.use }, [modelId, props.input], order =>
        props.ask(modelId, order),
      );
      // First: what the field has to say of the change goes before it.
      toast.success(props.successMessage);
      props.onResult(text);
    } catch (error) {
      toast.failure(props.failureLabel, error);
    } finally {
      writing.setState(uses => uses.filter(other => other !== use), true);
    }
  }

  return (
    <TextModelPopover
      {...choice}
      label={label}
      actionLabel={actionLabel}
      modelLabel={modelLabel}
      disabled={disabled}
      modelAriaLabel={modelLabel}
      priceModelId={choice.modelId}
      variant="ghost"
      busy={isBusy}
      onRun={() => void run()}
    />
  );
}
