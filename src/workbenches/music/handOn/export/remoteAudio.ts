/** For songs of which only the maker holds the sound. */
export const remoteAudioWarning = '音频尚未保存到本地，仍在使用上游链接，链接可能过期，请尽快下载保存';
export const noVideoMessage = '音频尚未保存到本地，暂时不能合成视频';
