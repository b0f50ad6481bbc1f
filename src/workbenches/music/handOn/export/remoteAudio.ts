/** For songs of which only the maker holds the sound. */
export const remoteAudioWarning = '音频还没有保存到本机，仍在使用网络链接，链接可能过期，请尽快下载保存';
export const noVideoMessage = '音频还没有保存到本机，暂时不能合成视频';
