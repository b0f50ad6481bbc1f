/** "05" */
export const twoDigits = (value: number): string => String(value).padStart(2, '0');

/** "62:05", of whole seconds. */
export const minutesText = (seconds: number): string =>
  `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(seconds % 60)}`;

/** "07-31", in the user's time. */
export const dayText = (date: Date): string =>
  `${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;

/** "09:05", in the user's time. */
export const clockText = (date: Date): string =>
  `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
