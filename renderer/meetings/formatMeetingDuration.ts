/** Such as "45 min", "2 h" or "1 h 30 min". */
export function formatMeetingDuration(start: number, end: number): string {
  const total = Math.max(0, Math.round((end - start) / 60_000));
  const [hours, minutes] = [Math.floor(total / 60), total % 60];
  if (hours === 0) return `${minutes} min`;
  return minutes === 0 ? `${hours} h` : `${hours} h ${minutes} min`;
}
