/** What went wrong, without the kind of the failure. */
export function failureMessage(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message) || fallback;
}
