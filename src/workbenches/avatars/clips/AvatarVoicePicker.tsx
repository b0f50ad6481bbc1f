import { CatalogVoiceSelect } from '@/console/model/voices/CatalogVoiceSelect';

interface AvatarVoicePickerProps {
  /** Empty while none is chosen. */
  value: string;
  onChange(voiceId: string): void;
  label?: string;
  ariaLabel?: string;
  disabled?: boolean;
}

/** The voices that digital humans speak with. One that left the list still shows. */
export const AvatarVoicePicker = ({ ariaLabel = '声音', ...field }: AvatarVoicePickerProps) => (
  <CatalogVoiceSelect {...field} ariaLabel={ariaLabel} placeholder="选择声音" />
);
