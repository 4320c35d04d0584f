/** An installed application writes only warnings and errors to its console. */
export function keepOnlyWarnings(output: Console): void {
  for (const level of ['debug', 'log', 'info'] as const) output[level] = () => undefined;
  output.warn('📋 [MAIN] Producción: sólo se registran avisos y errores');
}
