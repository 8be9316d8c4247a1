export function startReviews(): void {}
