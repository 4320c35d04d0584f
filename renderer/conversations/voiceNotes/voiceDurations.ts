/** As "1:05". */
export function formatVoiceDuration(seconds: number): string {
  const whole = Math.floor(seconds);
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

/** As "01:05". */
export function formatTime(seconds: number): string {
  return formatVoiceDuration(seconds).padStart(5, '0');
}
