export function startCohort(): void {}
