// The code stands behind the "#", which never reaches a server: it is read on a press, to hand it to the application.
document.getElementById('open').addEventListener('click', () => {
  if (location.hash.length > 1) location.href = `dudariva://join${location.hash}`;
});
