// The window that asks calls showBox and hears the answer through answerBox, which it provides.

const SIGNS = {
  info: 'M12 3a9 9 0 1 0 0 18 9 9 0 0 0 0-18M12 11v5M12 8h.01',
  warning: 'M12 4 2.8 20h18.4zM12 10v4M12 17h.01',
  question:
    'M12 3a9 9 0 1 0 0 18 9 9 0 0 0 0-18M9.5 9.5a2.5 2.5 0 1 1 3.6 2.2c-.8.4-1.1 1-1.1 1.8M12 16.5h.01',
};

/** Draws the box and answers how high the window has to be inside. */
globalThis.showBox = ({ type, title, message, detail, buttons, defaultButton, cancelButton }) => {
  document.title = title;
  document.body.className = type;
  document.querySelector('#sign path').setAttribute('d', SIGNS[type]);
  document.querySelector('#message').textContent = message;
  document.querySelector('#detail').textContent = detail;
  const row = buttons.map((label, index) => {
    const button = document.createElement('button');
    button.textContent = label;
    button.className = index === defaultButton ? 'default' : '';
    button.addEventListener('click', () => globalThis.answerBox(String(index)));
    return button;
  });
  // The default stands at the end, where the hand expects it.
  document.querySelector('#buttons').append(...row.toSorted((a) => (a.className ? 1 : -1)));
  row[defaultButton]?.focus();
  addEventListener('keydown', (event) => {
    if (event.key === 'Escape') globalThis.answerBox(String(cancelButton));
  });
  return Math.ceil(document.querySelector('main').getBoundingClientRect().height);
};
