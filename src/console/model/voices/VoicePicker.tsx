/*
 * Joins the plain voice list to a sample player and to avatars. One `useVoicePreview` serves the
 * closed field and the rows alike, so a sample started in one place shows as playing in the other.
 */
import { useState } from 'react';
import { type PreviewSource, useVoicePreview } from './useVoicePreview';
import { VoiceSelect, type VoiceSelectProps } from './VoiceSelect';
import { avatarBackground, avatarLetter, type VoiceOption } from './voiceOptions';
import styles from './voices.module.css';

export interface VoicePickerProps
  extends Pick<
    VoiceSelectProps,
    'label' | 'ariaLabel' | 'value' | 'placeholder' | 'options' | 'onChange' | 'groupOrder' | 'disabled'
  > {
  urlOf: PreviewSource;
  /** The text of a first option that stands for no voice. */
  emptyOption?: string;
}

function Avatar({ option: { value, label, avatar } }: { option: VoiceOption }) {
  // Holds the address that failed and not a mere flag, so that a new avatar address gets its own
  // try.
  const [failed, setFailed] = useState<string>();
  return (
    <span className={styles.avatar} style={{ background: avatarBackground(value) }} aria-hidden>
      {avatar && avatar !== failed ? (
        <img className="cx-cover" src={avatar} alt="" loading="lazy" onError={() => setFailed(avatar)} />
      ) : (
        avatarLetter(label)
      )}
    </span>
  );
}

/** Voices with their faces, to search and to listen to. */
export function VoicePicker({ urlOf, emptyOption, ...select }: VoicePickerProps) {
  const preview = useVoicePreview(urlOf);
  function avatarOf(option: VoiceOption, choose?: () => void) {
    // The closed field draws its avatar inside a button already, and a button can't hold another.
    if (!choose) return <Avatar option={option} />;
    // A press on the face plays the sample where there is one, and otherwise chooses the voice.
    const onClick = urlOf(option.value) ? () => preview.toggle(option.value) : choose;
    // The row's other buttons do the same for the keyboard.
    return (
      <button type="button" tabIndex={-1} aria-hidden onClick={onClick}>
        <Avatar option={option} />
      </button>
    );
  }
  // Only `undefined` leaves the option out; an empty text still gives a row, whose value is ''.
  const leadingOption = emptyOption === undefined ? undefined : { value: '', label: emptyOption };
  return (
    <VoiceSelect {...select} preview={preview} avatarOf={avatarOf} leadingOption={leadingOption} searchable />
  );
}
