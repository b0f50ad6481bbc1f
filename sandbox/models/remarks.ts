/** A text as models hand it over, whatever they were told: greeted, parted, marked, and with an offer at the end. */
export const withRemarks = (name: string, text: string): string =>
  [
    `好的，以下是为您改写的${name}：`,
    '---',
    text.replace(/^[^，。！？\n]+/, '**$&**'),
    '---',
    `希望这个${name}对您有帮助！如果需要调整语气或长度，请告诉我。`,
  ].join('\n\n');
